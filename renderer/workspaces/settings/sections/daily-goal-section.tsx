/*
 * Lays out the daily word goal as one settings row; no value or change handler is passed to the
 * input.
 */
import { DailyGoalInput, useTranslation } from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'

export function DailyGoalSection() {
  const { t } = useTranslation()
  return (
    <SettingsRow
      label={t('settings.dailyGoal')}
      description={t('settings.dailyGoal.description')}
      control={<DailyGoalInput isLabelHidden width={120} />}
    />
  )
}
