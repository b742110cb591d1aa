/*
 * Shows the state of program updates and the steps it allows. The update store is the shared
 * source: both exported components follow it, and the buttons call its check, download, install
 * and skip actions. The status decides the wording, the progress bar and which buttons appear,
 * while the switch for automatic updates goes through the app preferences. Where updates are
 * handled outside the program, the check button and the switch are left out, and a store button
 * may take the place of a download.
 */
import { useEffect, useState } from 'react'
import type { UpdateState } from '../../../../shared/updates/index.ts'
import { Button, Progress, Switch } from '../../../kit/index.ts'
import {
  quillVane,
  ReleaseNotesMarkdown,
  StatusMessage,
  type Translate,
  UpdateInstallFeedback,
  useAppPreferencesStore,
  useTranslation,
  useUpdateStore,
} from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'
import { ReleaseNotesView } from './release-notes-view.tsx'

/** Whether this program looks after its updates itself. */
const updatesItself = (state: UpdateState | null) =>
  state !== null && state.status !== 'unsupported' && state.status !== 'package-managed'

export function CheckForUpdates() {
  const { t } = useTranslation()
  const { state, follow, check } = useUpdateStore()
  // The store's follow is itself the effect, so whatever it returns is used as the cleanup on
  // unmount.
  useEffect(follow, [follow])
  // Draws nothing until the state is known, so the button does not flash up where it does not
  // belong.
  if (!state || !updatesItself(state)) return null
  // Checking is blocked during a check or a download, and once a download is waiting to be
  // installed. If that downloaded version was skipped, the button stays usable so that a newer one
  // can be looked for.
  const { status, skipped } = state
  return (
    <Button
      variant="ghost"
      size="sm"
      label={t('updates.check')}
      className="-me-2"
      isDisabled={['checking', 'downloading'].includes(status) || (status === 'downloaded' && !skipped)}
      onClick={() => void check()}
    />
  )
}

export function UpdateSettings() {
  const { t } = useTranslation()
  const { state, follow } = useUpdateStore()
  const { preferences, patch } = useAppPreferencesStore()
  const [isReading, setReading] = useState(false)
  useEffect(follow, [follow])
  // Until the store has a state there is no status or version to show, so a single loading row
  // stands in for the whole section.
  if (!state) return <SettingsRow label={t('common.loading')} />
  const { info, currentVersion, status, progress } = state
  return (
    <>
      <SettingsRow
        label={<span role="status">{statusText(state, t)}</span>}
        description={
          <>
            {t('updates.currentVersion')} · {currentVersion}{' '}
            <Button
              variant="link"
              size="sm"
              label={t('updates.releaseNotes')}
              className="ms-2 text-sm font-normal"
              onClick={() => setReading(true)}
            />
          </>
        }
        control={
          <span className="flex items-center gap-1">
            <Steps state={state} />
          </span>
        }
      />
      {status === 'downloading' && (
        <Progress
          label={statusText(state, t)}
          isLabelHidden
          value={progress?.percent ?? 0}
          className="pb-4"
        />
      )}
      <UpdateInstallFeedback />
      {info?.releaseNotes && (
        <div className="pb-4 text-(--color-text-secondary)">
          <ReleaseNotesMarkdown markdown={info.releaseNotes} />
        </div>
      )}
      {updatesItself(state) && (
        <SettingsRow
          label={t('updates.automatic')}
          description={t('updates.automaticDescription')}
          control={
            <Switch
              label={t('updates.automatic')}
              isLabelHidden
              value={preferences.autoUpdateEnabled}
              onChange={(autoUpdateEnabled) => void patch({ autoUpdateEnabled })}
            />
          }
        />
      )}
      {isReading && <ReleaseNotesView onClose={() => setReading(false)} />}
    </>
  )
}

/** What can be done next. */
function Steps({ state: { status, info, storeProductId, skipped } }: { state: UpdateState }) {
  const { t } = useTranslation()
  const { installing, download, install, skip } = useUpdateStore()
  // Tested first, so a finished download offers the restart even if a store product is named.
  if (status === 'downloaded') {
    return (
      <Button
        variant="primary"
        label={t('updates.restartInstall')}
        isLoading={installing}
        onClick={() => void install()}
      />
    )
  }
  // With a store product the update is fetched there, so neither download nor skip is offered.
  if (storeProductId) return <OpenStore />
  // After a look that failed there may be nothing to fetch.
  if (!info || (status !== 'available' && status !== 'error')) return null
  // An available version can be downloaded or skipped. One already skipped can still be
  // downloaded, and after an error with known info only the download is offered, as a second try.
  return (
    <>
      {status === 'available' && !skipped && (
        <Button variant="ghost" label={t('updates.skip')} onClick={() => void skip()} />
      )}
      <Button variant="primary" label={t('updates.download')} onClick={() => void download()} />
    </>
  )
}

function OpenStore() {
  const { t } = useTranslation()
  const [hasFailed, setHasFailed] = useState(false)
  const open = async () => {
    // A rejected call is mapped to a failed status, so the single comparison below covers
    // rejections and refusals alike, and a later success removes the message.
    const { status } = await quillVane.openUpdateStore().catch(() => ({ status: 'failed' }))
    setHasFailed(status !== 'opened')
  }
  return (
    <>
      {hasFailed && <StatusMessage tone="error">{t('updates.storeFailed')}</StatusMessage>}
      <Button size="sm" label={t('updates.openStore')} onClick={() => void open()} />
    </>
  )
}

/**
 * Words each status for the heading and for the progress bar's label. There is no default case, so
 * with a string return type the compiler can point out a status that has no text.
 */
function statusText({ status, info, progress, storeProductId }: UpdateState, t: Translate): string {
  const version = info?.version ?? ''
  switch (status) {
    case 'idle':
      return t('updates.sectionTitle')
    case 'checking':
      return t('updates.checking')
    case 'not-available':
      return t('updates.upToDate')
    case 'available':
      return t('updates.available', { version })
    case 'downloading':
      // No progress may have been reported yet when a download begins; it then reads as 0 percent,
      // in line with the bar.
      return t('updates.downloading', { percent: progress?.percent ?? 0 })
    case 'downloaded':
      return t('updates.downloaded', { version })
    case 'error':
      return t('updates.error')
    case 'unsupported':
      return t('updates.unsupported')
    case 'package-managed':
      // Both cases are updated from outside the program; a store product only changes which of the
      // two is named.
      return t(storeProductId ? 'updates.storeManaged' : 'updates.packageManaged')
  }
}
