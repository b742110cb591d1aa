/*
 * Chooses the one thing to say about sync and draws it as a line with its buttons. The choice
 * joins two stores: the feedback on sync health and the app store's notice that storage is
 * blocked. Closing the line clears the notice in the store it came from if it can be dismissed;
 * otherwise the parent is asked to collapse the line, and the notice stays.
 */
import { useNavigate } from '@tanstack/react-router'
import { Check, ChevronUp, CloudAlert, TriangleAlert, X } from 'lucide-react'
import type { SyncFailure } from '../../../shared/sync/health.ts'
import { Button, Icon, showWholeWhenCutOff, Spinner } from '../../kit/index.ts'
import { cn } from '../cn.ts'
import type { MessageKey } from '../i18n/translate.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { useAppStore } from '../stores/app-store.ts'
import type { SyncNotice } from './sync-feedback.ts'
import { useSyncHealthStore } from './sync-health-store.ts'

/** The author has just chosen a picture for which the cloud has no room. */
type ShownNotice = SyncNotice | { kind: 'pictureWithoutRoom' }

/** What cloud sync has to say, unless a page says it already. */
export function useSyncNotice(): ShownNotice | null {
  const notice = useSyncHealthStore((state) => state.feedback.notice)
  const isToldOnPage = useSyncHealthStore((state) => state.isToldOnPage)
  const isWithoutRoom = useAppStore((state) => state.storageBlockedNotice !== null)
  // The order is the ranking: a failure comes before the missing room, and that before progress. A
  // failure is returned before the page is considered, so it shows even where a page tells of the
  // first sync.
  if (notice && isFailure(notice)) return notice
  if (isWithoutRoom) return { kind: 'pictureWithoutRoom' }
  // "recovered" is not counted as progress, so it still shows when a page tells the rest.
  const isProgress = notice?.kind === 'preparing' || notice?.kind === 'complete'
  return isToldOnPage && isProgress ? null : notice
}

interface SyncStatusBannerProps {
  notice: ShownNotice
  onCollapse: () => void
}

/** One line. */
export function SyncStatusBanner({ notice, onCollapse }: SyncStatusBannerProps) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const dismissCompletion = useSyncHealthStore((state) => state.dismissCompletion)
  const dismissWithoutRoom = useAppStore((state) => state.dismissStorageBlocked)
  const isWithoutRoom = notice.kind === 'pictureWithoutRoom'
  // False for failures, "preparing" and "recovered". The button at the end then shows a chevron
  // and collapses the line instead of closing it.
  const dismiss = isWithoutRoom ? dismissWithoutRoom : notice.kind === 'complete' && dismissCompletion
  return (
    <div
      className={cn(
        'flex min-h-8 max-w-140 min-w-0 items-center gap-2 rounded-(--radius-container) bg-(--color-background-popover) py-0.5 ps-3 pe-1 shadow-(--shadow-med)',
        (isWithoutRoom || isFailure(notice)) && 'ring-1 ring-(--mark-finding)',
      )}
    >
      <NoticeIcon notice={notice} />
      <p role="status" className="me-2 min-w-0 grow truncate" onPointerEnter={showWholeWhenCutOff}>
        {t(textKeyOf(notice))}
      </p>
      {(isWithoutRoom || (isFailure(notice) && isWorthALook(notice))) && (
        <Button
          size="sm"
          label={t('sync.look')}
          onClick={() => {
            // A failure has no dismiss, so it is only collapsed here and stays in the store, while
            // the notice about the picture is cleared.
            if (dismiss) dismiss()
            else onCollapse()
            // A conflict leads to the trash; every other reason, and the missing room, leads to
            // the account tab of the settings.
            if (isFailure(notice) && notice.failure.reason === 'conflict') void navigate({ to: '/trash' })
            else void navigate({ to: '/settings', search: { tab: 'account' } })
          }}
        />
      )}
      <Button
        variant="ghost"
        size="sm"
        isIconOnly
        icon={dismiss ? X : ChevronUp}
        label={t(dismiss ? 'common.close' : 'sync.collapse')}
        onClick={dismiss || onCollapse}
      />
    </div>
  )
}

/**
 * Narrows the type as well, so that callers may read the failure; the notice about the picture is
 * not among these, and callers test for it separately.
 */
const isFailure = (notice: ShownNotice): notice is Extract<SyncNotice, { failure: SyncFailure }> =>
  notice.kind === 'blocked' || notice.kind === 'retrying'

/** What passes by itself needs nobody, unless room has to be made. */
const isWorthALook = ({ kind, failure }: { kind: string; failure: SyncFailure }) =>
  kind === 'blocked' || failure.reason.endsWith('-limit')

/**
 * The keys are built from the notice, so a new kind or reason needs a message of the same name. A
 * blocked notice with the reason "conflict" gives "sync.health.failure.conflict"; a completed one
 * gets its own text only if a problem had been shown before.
 */
function textKeyOf(notice: ShownNotice): MessageKey {
  if (isFailure(notice)) return `sync.health.failure.${notice.failure.reason}`
  if (notice.kind === 'complete' && notice.recovered) return 'sync.feedback.recoveredComplete'
  return `sync.feedback.${notice.kind}`
}

/**
 * What is left after progress and completion is a warning: a cloud while it is being retried, a
 * triangle for a blocked sync or a picture without room.
 */
function NoticeIcon({ notice: { kind } }: { notice: ShownNotice }) {
  if (kind === 'preparing' || kind === 'recovered') return <Spinner size="sm" shade="subtle" />
  const [icon, color] =
    kind === 'complete'
      ? [Check, 'text-(--color-text-success)']
      : [kind === 'retrying' ? CloudAlert : TriangleAlert, 'text-(--color-text-warning)']
  return (
    <span aria-hidden="true" className={cn('flex', color)}>
      <Icon icon={icon} />
    </span>
  )
}
