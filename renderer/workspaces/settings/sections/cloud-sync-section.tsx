import { Switch } from '../../../kit/index.ts'
import { useAppPreferencesStore, useTranslation } from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'

export function CloudSyncSection() {
  const { t } = useTranslation()
  const { preferences, patch } = useAppPreferencesStore()
  return (
    <SettingsRow
      label={t('settings.cloudSync')}
      description={t('settings.cloudSync.description')}
      control={
        <Switch
          label={t('settings.cloudSync')}
          isLabelHidden
          value={preferences.cloudSyncEnabled}
          onChange={(cloudSyncEnabled) => void patch({ cloudSyncEnabled })}
        />
      }
    />
  )
}
