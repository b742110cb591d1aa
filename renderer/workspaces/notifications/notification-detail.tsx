/*
 * Shows one notification with its history, the release or batch that it is about, and buttons to
 * visit its source or to clear it. The detail is read by id and read again when notifications
 * change, and nearly all that is drawn comes from that one value. Both buttons run as actions that
 * share one busy state and one place for an error, so neither can be started while the other is
 * under way.
 */
import { useState } from 'react'
import { Button, Heading } from '../../kit/index.ts'
import {
  ErrorState,
  formatNotificationTime,
  isAuthorsTitle,
  NOTIFICATION_CHANGES,
  outcomeKeys,
  quillVane,
  reasonKeys,
  StatusMessage,
  useAction,
  useIsMounted,
  useNotificationTitle,
  useRead,
  useTranslation,
  useVisibleNotification,
} from '../../shell/index.ts'
import { BatchDetail } from './batch-detail.tsx'
import { useNotificationSource } from './notification-source.ts'
import { ReleaseDetail } from './release-detail.tsx'

/** One notification: how it came to be, and the way to what it is about. */
export function NotificationDetail({ id, onClose }: { id: string; onClose: () => void }) {
  const { t, lang } = useTranslation()
  const titleOf = useNotificationTitle()
  const {
    value: detail,
    error,
    refresh,
  } = useRead(`notification:${id}`, () => quillVane.getNotificationDetail({ id }), {
    refetchOn: NOTIFICATION_CHANGES,
  })
  const notification = detail?.notification
  // The result is the ref of the article below. Like the other hooks it is called before the early
  // returns, while the notification may still be undefined, since React needs the same hooks in
  // the same order on each render.
  const seen = useVisibleNotification(notification)
  const openSource = useNotificationSource(notification?.target ?? null)
  // What a visit found out. The detail was loaded earlier and may still call the target available
  // when it no longer is.
  const [isGone, setIsGone] = useState(false)
  // Whoever has gone on meanwhile is not led back.
  const isShown = useIsMounted()
  const visit = useAction(async () => {
    // The target is asked for again at the click, and the fresh one is opened instead of the one
    // that was loaded. Null stands for a target that is gone: the message appears and nothing is
    // opened.
    const { target } = await quillVane.resolveNotification({ id })
    setIsGone(target === null)
    if (target && isShown.current) openSource?.(target)
  }, 'notifications.openFailed')
  const clear = useAction(async () => {
    await quillVane.updateNotifications({ action: 'clear', ids: [id] })
    // The ref has to be read after the await. Read before it, it would tell that the detail was
    // shown at the click, not that it still is.
    if (isShown.current) onClose()
  }, 'notifications.clearFailed')

  // An error counts only while there is no notification, so one that is already shown stays when a
  // later read fails. Without one, a failed read offers a retry, a read still on its way draws
  // nothing, and an answer that holds no notification says that it is unavailable.
  if (!notification) {
    if (error !== undefined) {
      return <ErrorState retry={refresh}>{t('notifications.loadFailed')}</ErrorState>
    }
    if (detail === undefined) return null
    return <p className="text-(--color-text-secondary)">{t('notifications.unavailable')}</p>
  }
  // Either source is enough. This locks only the visit: a notification whose target is gone can
  // still be cleared.
  const isUnavailable = isGone || detail.unavailable
  const isBusy = visit.isPending || clear.isPending
  const failure = visit.error ?? clear.error
  // A code without an entry gives undefined, and the error message below is then left out.
  const reasonKey = reasonKeys[notification.reasonCode ?? '']
  return (
    <article ref={seen} aria-labelledby="notification-subject" className="flex min-w-0 flex-col gap-4">
      <Button
        variant="ghost"
        size="sm"
        icon="chevronLeft"
        label={t('notifications.back')}
        onClick={onClose}
        className="-ms-2 self-start @min-[760px]:hidden"
      />
      <header className="flex flex-col gap-1">
        <Heading
          level={2}
          id="notification-subject"
          className={isAuthorsTitle(notification) ? 'manuscript' : undefined}
        >
          {titleOf(notification)}
        </Heading>
        <p className="text-(--color-text-secondary)">
          {notification.display.context ?? t(`notifications.kind.${notification.kind}`)}
        </p>
      </header>
      <ol aria-label={t('notifications.history')} className="flex flex-col gap-1">
        {notification.timeline.map(({ outcome, occurredAt }) => (
          <li key={`${occurredAt} ${outcome}`} className="flex gap-3">
            <time
              dateTime={new Date(occurredAt).toISOString()}
              className="text-(--color-text-secondary) tabular-nums"
            >
              {formatNotificationTime(occurredAt, lang)}
            </time>
            {t(outcomeKeys[outcome] ?? 'notifications.updated', { count: notification.count })}
          </li>
        ))}
      </ol>
      {(notification.target?.kind === 'update' || notification.target?.kind === 'release-notes') && (
        <ReleaseDetail {...notification.target} />
      )}
      {notification.target?.kind === 'batch' && <BatchDetail batchId={notification.target.batchId} />}
      {reasonKey && <StatusMessage tone="error">{t(reasonKey)}</StatusMessage>}
      {detail.isOutdated && <StatusMessage>{t('notifications.outdated')}</StatusMessage>}
      {isUnavailable && <StatusMessage>{t('notifications.unavailable')}</StatusMessage>}
      <div className="flex flex-wrap items-center gap-2">
        {openSource && (
          <Button
            label={t('notifications.open')}
            isDisabled={isBusy || isUnavailable}
            onClick={() => void visit.run()}
          />
        )}
        <Button
          variant="ghost"
          label={t('notifications.clear')}
          isDisabled={isBusy}
          onClick={() => void clear.run()}
          // Alone it stands under the text above it.
          className={openSource ? undefined : '-ms-3'}
        />
        {failure && <StatusMessage tone="error">{failure}</StatusMessage>}
      </div>
    </article>
  )
}
