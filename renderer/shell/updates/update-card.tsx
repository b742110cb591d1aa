/*
 * Lays out the details of a version: its number beside the current one, the notes, the progress or
 * outcome, and the buttons for the next step. What it shows follows from the state handed in,
 * while the running install and the download come from the store. Installing goes through the
 * parent, which owns the popover around this card.
 */
import { useNavigate } from '@tanstack/react-router'
import type { UpdateState } from '../../../shared/updates/index.ts'
import { Button, Heading, Progress } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { StatusMessage } from '../shared-ui/states/status-message.tsx'
import { UpdateInstallFeedback } from './install-feedback.tsx'
import { ReleaseNotesMarkdown } from './release-notes.tsx'
import { percentOf } from './sidebar-update.tsx'
import { useUpdateStore } from './update-store.ts'

interface UpdateCardProps {
  state: UpdateState
  /**
   * Not the store's own `install`: the parent's function also closes the popover and opens it
   * again when there is a result to show.
   */
  onInstall: () => Promise<void>
  /**
   * Called before either way out of the card, to the settings or to work that blocks the install.
   */
  onClose: () => void
}

/** What a new version brings, and the next step towards it. */
export function UpdateCard({ state, onInstall, onClose }: UpdateCardProps) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  // `installing` is separate from the status, so a downloaded version can show the working message
  // in place of the restart notice, with its button disabled.
  const { installing, download } = useUpdateStore()
  const { status, info, currentVersion } = state
  // The notes alone scroll when the card reaches its greatest height, and can take the focus so
  // that the keyboard scrolls them too. After an error the download is offered again, as for an
  // available version; while checking or downloading, the settings link is the footer's one
  // button.
  return (
    <div className="flex max-h-[70dvh] flex-col gap-3 p-4">
      <header>
        <Heading level={4}>{t('updates.available', { version: info?.version ?? '' })}</Heading>
        <p className="text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
          {t('updates.currentVersion')} · {currentVersion}
        </p>
      </header>
      {info?.releaseNotes && (
        <div
          tabIndex={0}
          role="group"
          aria-label={t('updates.releaseNotes')}
          className="min-h-0 overflow-y-auto"
        >
          <ReleaseNotesMarkdown markdown={info.releaseNotes} />
        </div>
      )}
      {status === 'downloading' && (
        <Progress
          label={t('updates.downloading', { percent: percentOf(state) })}
          isLabelHidden
          value={percentOf(state)}
        />
      )}
      {status === 'error' && <StatusMessage tone="error">{t('updates.error')}</StatusMessage>}
      {status === 'downloaded' && !installing && <p>{t('updates.restartNotice')}</p>}
      {installing && <StatusMessage tone="working">{t('updates.preparing')}</StatusMessage>}
      <UpdateInstallFeedback onLeave={onClose} />
      <footer className="flex items-center justify-between gap-3">
        <Button
          variant="link"
          label={t('nav.settings')}
          onClick={() => {
            onClose()
            void navigate({ to: '/settings', search: { tab: 'local' } })
          }}
        />
        {status === 'downloaded' && (
          <Button
            variant="primary"
            label={t('updates.restartInstall')}
            isDisabled={installing}
            onClick={() => void onInstall()}
          />
        )}
        {(status === 'available' || status === 'error') && (
          <Button variant="primary" label={t('updates.download')} onClick={() => void download()} />
        )}
      </footer>
    </div>
  )
}
