import { DAILY_WORD_TARGET_MAX, DAILY_WORD_TARGET_MIN } from '../../../shared/preferences/limits.ts'
import { NumberInput, type NumberInputProps } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { useAppPreferencesStore } from './app-preferences-store.ts'

/** Between two numbers that an author would tell apart. */
const STEP = 100

/** How many words make a good day, wherever the author may say it. */
export function DailyGoalInput(props: Omit<NumberInputProps, 'label' | 'value' | 'onChange'>) {
  const { t } = useTranslation()
  const { preferences, patch } = useAppPreferencesStore()
  return (
    <NumberInput
      label={t('settings.dailyGoal')}
      isIntegerOnly
      min={DAILY_WORD_TARGET_MIN}
      max={DAILY_WORD_TARGET_MAX}
      step={STEP}
      {...props}
      value={preferences.dailyWordTarget}
      onChange={(target) => {
        if (target !== null) void patch({ dailyWordTarget: target })
      }}
    />
  )
}
