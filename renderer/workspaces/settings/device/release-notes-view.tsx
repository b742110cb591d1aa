/*
 * Shows the release notes of one version in a modal, with a menu for switching when there is more
 * than one entry. The hook supplies the running version and the entries; the author's choice is
 * kept locally and wins over the running version. From these the matching entry is looked up, and
 * its absence is told apart as failed, still loading or not available.
 */
import { History } from 'lucide-react'
import { useState } from 'react'
import { Button, DropdownMenu, Heading } from '../../../kit/index.ts'
import {
  ErrorState,
  LoadingState,
  Modal,
  quillVane,
  ReleaseNotesBody,
  useAuthStore,
  useReleaseNotes,
  useTranslation,
} from '../../../shell/index.ts'

/** What each version has brought, beginning with the one that runs. */
export function ReleaseNotesView({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation()
  const isAuthenticated = useAuthStore((auth) => auth.isAuthenticated)
  const { value, error, isLoading, refresh } = useReleaseNotes()
  // Undefined until a version is picked, so the view follows the running version as soon as it
  // arrives, without an effect to copy it into state.
  const [chosen, setChosen] = useState<string>()
  // The defaults cover the time before the first answer: no entries means no menu and no matching
  // entry.
  const { currentVersion = '', entries = [] } = value ?? {}
  const version = chosen ?? currentVersion
  // An entry that is found is shown even beside an error. Without one, an error shows only the
  // failure with its retry, loading or a missing value shows the loading state, and an answer that
  // lacks this version shows the unavailable text with the same retry button. Notes can be marked
  // as read only when the user is signed in, and it is the displayed version that is marked.
  const entry = entries.find((each) => each.version === version)
  const retry = <Button variant="link" label={t('common.retry')} onClick={() => void refresh()} />
  return (
    <Modal title={t('updates.releaseNotes')} size="md" closeLabel={t('common.close')} onClose={onClose}>
      <div aria-busy={isLoading} className="flex flex-col gap-4">
        <header className="flex items-center gap-2 pe-10">
          <div className="grow">
            <Heading level={2}>{t('updates.releaseNotes')}</Heading>
            <p className="text-(--color-text-secondary)">
              {version === currentVersion && version && `${t('updates.currentVersion')} · `}
              {version}
            </p>
          </div>
          {entries.length > 1 && (
            <DropdownMenu
              button={{
                label: t('updates.historyVersions'),
                icon: History,
                isIconOnly: true,
                variant: 'ghost',
              }}
              alignment="end"
              items={entries.map((each) => ({
                id: each.version,
                label:
                  each.version === currentVersion
                    ? `${each.version} (${t('updates.currentVersion')})`
                    : each.version,
                icon: each.version === version ? 'check' : undefined,
                onClick: () => setChosen(each.version),
              }))}
            />
          )}
        </header>
        {error !== undefined && <ErrorState action={retry}>{t('updates.notesLoadFailed')}</ErrorState>}
        {entry ? (
          <ReleaseNotesBody
            entry={entry}
            onRead={isAuthenticated ? () => quillVane.markReleaseNotesRead(version) : undefined}
          />
        ) : (
          error === undefined &&
          (isLoading || !value ? (
            <LoadingState>{t('common.loading')}</LoadingState>
          ) : (
            <p className="flex items-baseline gap-2 text-(--color-text-secondary)">
              {t('updates.notesUnavailable')}
              {retry}
            </p>
          ))
        )}
      </div>
    </Modal>
  )
}
