/*
 * Shows the notes of one version inside a notification, and tells for an update when it is
 * installed already.
 */
import { compareVersions } from '../../../shared/versions.ts'
import { ErrorState, ReleaseNotesBody, useReleaseNotes, useTranslation } from '../../shell/index.ts'

/** What a version brings, and whether there is still something to install. */
export function ReleaseDetail({ kind, version }: { kind: 'update' | 'release-notes'; version: string }) {
  const { t } = useTranslation()
  const { value, error, refresh } = useReleaseNotes(version)
  // An entry that was found is shown even if there is an error. While neither a value nor an error
  // is there, nothing is drawn.
  const entry = value?.entries.find((each) => each.version === version)
  // Equal counts as installed: with 1.4.0 running, 1.3.0 and 1.4.0 are no longer pending, but
  // 1.5.0 is.
  const isInstalled = value !== undefined && compareVersions(value.currentVersion, version) >= 0
  return (
    <>
      {kind === 'update' && isInstalled && (
        <p>{t('updates.noLongerPending', { version: value.currentVersion })}</p>
      )}
      {entry ? (
        <ReleaseNotesBody entry={entry} />
      ) : error !== undefined ? (
        <ErrorState retry={refresh}>{t('updates.notesLoadFailed')}</ErrorState>
      ) : (
        value && <p className="text-(--color-text-secondary)">{t('updates.notesUnavailable')}</p>
      )}
    </>
  )
}
