/*
 * Binds one switch to the app preferences: it shows the stored consistencyReviewEnabled and writes
 * that one key back through patch, keeping no state of its own.
 */
import { Switch } from '../../../kit/index.ts'
import { useAppPreferencesStore, useTranslation } from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'

/** Whether settled chapters are compared with what came before. */
export function ConsistencyReviewSettings() {
  const { t } = useTranslation()
  const { preferences, patch } = useAppPreferencesStore()
  // Kept apart from the row's label, so that the name of the switch itself carries no Beta suffix.
  const label = t('settings.consistencyReview.title')
  return (
    <SettingsRow
      label={`${label} · Beta`}
      description={t('settings.consistencyReview.description')}
      control={
        <Switch
          label={label}
          isLabelHidden
          value={preferences.consistencyReviewEnabled}
          onChange={(consistencyReviewEnabled) => void patch({ consistencyReviewEnabled })}
        />
      }
    />
  )
}
