import { Check, ChevronUp, CloudAlert, TriangleAlert, X } from 'lucide-react'
import { useState } from 'react'
import { Button, Icon, Spinner } from '../../kit/index.ts'
import { cn } from '../cn.ts'
import type { MessageKey } from '../i18n/translate.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import type { SyncNotice } from './sync-feedback.ts'
import { useSyncHealthObserver, useSyncHealthStore } from './sync-health-store.ts'

/** One line over the top of the window, while cloud sync has something to say. */
export function SyncStatusBanner() {
  const { t } = useTranslation()
  useSyncHealthObserver()
  const notice = useSyncHealthStore((state) => state.feedback.notice)
  const isToldOnPage = useSyncHealthStore((state) => state.isToldOnPage)
  const dismissCompletion = useSyncHealthStore((state) => state.dismissCompletion)
  const [hidden, setHidden] = useState<string>()
  if (!notice) return null
  const key = textKeyOf(notice)
  // Another one is news again.
  if (hidden === key) return null
  if (isToldOnPage && (notice.kind === 'preparing' || notice.kind === 'complete')) return null
  const isWarning = notice.kind === 'blocked' || notice.kind === 'retrying'
  const isComplete = notice.kind === 'complete'
  return (
    <div className="pointer-events-none fixed inset-x-0 top-2.5 z-80 flex justify-center">
      <div
        className={cn(
          'pointer-events-auto flex min-h-8.5 max-w-140 items-center gap-2 rounded-(--radius-container) bg-(--color-background-popover) py-0.75 ps-3 pe-1 shadow-(--shadow-med)',
          isWarning && 'ring-1 ring-(--mark-finding)',
        )}
      >
        <NoticeIcon notice={notice} />
        <p role="status" className="me-2 min-w-0 grow">
          {t(key)}
        </p>
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={isComplete ? X : ChevronUp}
          label={t(isComplete ? 'common.close' : 'sync.collapse')}
          onClick={isComplete ? dismissCompletion : () => setHidden(key)}
        />
      </div>
    </div>
  )
}

function textKeyOf(notice: SyncNotice): MessageKey {
  if (notice.kind === 'blocked') return `sync.health.failure.${notice.failure.reason}`
  if (notice.kind === 'complete' && notice.recovered) return 'sync.feedback.recoveredComplete'
  return `sync.feedback.${notice.kind}`
}

function NoticeIcon({ notice: { kind } }: { notice: SyncNotice }) {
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
