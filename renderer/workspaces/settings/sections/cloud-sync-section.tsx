/*
 * Draws the cloud sync switch and, beneath it, one of two things depending on the saved
 * preference: the health panel while sync is on, or a row for restoring from the cloud while it is
 * off. The restore row keeps its own result and reports success, partial success or failure below
 * its button.
 */
import { useState } from 'react'
import type { CloudRestore } from '../../../../shared/sync/health.ts'
import { Button, Switch } from '../../../kit/index.ts'
import {
  quillVane,
  StatusMessage,
  useAction,
  useAppPreferencesStore,
  useTranslation,
} from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'
import { SyncHealthPanel } from './sync-health-panel.tsx'

export function CloudSyncSection() {
  const { t } = useTranslation()
  // The switch has no state of its own: it shows the stored preference and moves when the store
  // does.
  const { preferences, patch } = useAppPreferencesStore()
  return (
    <>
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
      {preferences.cloudSyncEnabled ? <SyncHealthPanel /> : <CloudRestoreRow />}
    </>
  )
}

/** For whoever wants what is in the cloud without sending anything. */
function CloudRestoreRow() {
  const { t } = useTranslation()
  const [restored, setRestored] = useState<CloudRestore>()
  const restoring = useAction(async () => {
    // Clears the last result first, so an old success does not stand beside a new attempt or its
    // error.
    setRestored(undefined)
    const answer = await quillVane.restoreCloudBackupNow()
    // A refusal arrives as an ordinary answer. Throwing turns it into a failed action and skips
    // setRestored.
    if (answer.isRefused) throw new Error('The data here belongs to another account.')
    setRestored(answer)
  }, 'sync.restore.failed')
  const { error, isPending } = restoring
  // Counts as 0 until an answer is there; a single failed chapter is enough for the error tone.
  const failedChapters = restored?.failedChapters ?? 0
  return (
    <>
      <SettingsRow
        label={t('sync.restore')}
        description={t('sync.restore.about')}
        control={
          <Button
            size="sm"
            label={t('sync.restore.action')}
            isLoading={isPending}
            onClick={() => void restoring.run()}
          />
        }
      />
      {error !== undefined && <StatusMessage tone="error">{error}</StatusMessage>}
      {restored && (
        <StatusMessage tone={failedChapters > 0 ? 'error' : 'success'}>
          {failedChapters > 0
            ? t('sync.restore.partly', { count: failedChapters })
            : t('sync.restore.done', { chapters: restored.chapters, rows: restored.rows })}
        </StatusMessage>
      )}
    </>
  )
}
