/*
 * Offers a button that asks quillVane to open the local data folder, and shows an alert in the
 * row's description if that call rejects.
 */
import { useState } from 'react'
import { Button } from '../../../kit/index.ts'
import { quillVane, useTranslation } from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'

export function LocalDataDirectorySection() {
  const { t } = useTranslation()
  const [hasFailed, setFailed] = useState(false)
  const open = () => {
    // The old failure is cleared before each try, so an alert that is visible belongs to the
    // latest attempt.
    setFailed(false)
    quillVane.openLocalDataDirectory().catch(() => setFailed(true))
  }
  return (
    <SettingsRow
      label={t('settings.localDataDir.title')}
      description={
        <>
          {t('settings.localDataDir.description')}
          {hasFailed && (
            <span role="alert" className="block text-(--color-text-error)">
              {t('settings.localDataDir.failed')}
            </span>
          )}
        </>
      }
      control={<Button size="sm" label={t('settings.localDataDir.action')} onClick={open} />}
    />
  )
}
