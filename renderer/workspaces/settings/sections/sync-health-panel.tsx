/*
 * Turns the sync snapshot from the store into a few lines: one for each distinct failure reason,
 * one for the overall state unless something holds everything back, and one for the storage in
 * use. It asks the store to refresh when it mounts and again whenever the time of the last check
 * changes. Without an active sync it draws nothing.
 */
import { useNavigate } from '@tanstack/react-router'
import { CircleCheck, Cloud, TriangleAlert } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import type { SyncFailure } from '../../../../shared/sync/health.ts'
import { Button, Icon, ProgressBar, Spinner } from '../../../kit/index.ts'
import { formatBytes, useSyncHealthStore, useTranslation } from '../../../shell/index.ts'

/** What keeps everything back, not one entry or what is written from now on. */
const HOLDS_ALL: readonly SyncFailure['reason'][] = [
  'network',
  'timeout',
  'resource-limit',
  'fence',
  'permission',
  'unknown',
]

/** How cloud sync stands: what is wrong, in words, and how much room there is. */
export function SyncHealthPanel() {
  const { t, lang } = useTranslation()
  const navigate = useNavigate()
  const { snapshot, refresh, retry } = useSyncHealthStore()
  // Read ahead of the early return because the effect depends on it, and hooks must run on every
  // render. It is undefined until there is a snapshot.
  const lastCheck = snapshot?.checkedAt
  // A sync that ends while somebody looks has taken room, and the cloud is within reach again.
  useEffect(() => void refresh({ refreshResources: true }), [refresh, lastCheck])
  if (!snapshot?.syncActive) return null
  // The storage line needs a limit above 0, which also keeps its division valid. Its bar stops at
  // 100: 6 used of 5 would give 120.
  const { failures, state, preparation, checkedAt, storage, resourceRefreshFailure } = snapshot
  // Several entries can fail for one reason, and each reason is a React key, so duplicates must
  // go. Failures of network, conflict and network plus a resource failure of timeout give network,
  // conflict, timeout.
  const reasons = [
    ...new Set([
      ...failures.map(({ reason }) => reason),
      ...(resourceRefreshFailure ? [resourceRefreshFailure] : []),
    ]),
  ]
  const time = new Intl.DateTimeFormat(lang, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
  const isPrepared = preparation.complete
  // An unfinished preparation counts as work even with failures. With only a conflict during the
  // first sync, nothing holds everything back, so the spinner shows below the conflict line.
  const isWorking = !isPrepared || (state === 'working' && failures.length === 0)
  // During the first sync nothing is known to be in the cloud.
  const heldBy = reasons.find(
    (reason) => HOLDS_ALL.includes(reason) || (!isPrepared && reason !== 'conflict'),
  )
  // Appears once: on the line of the first reason that holds everything back, or else on the state
  // line. A conflict gets a button to /trash instead.
  const again = <Button variant="ghost" size="sm" label={t('common.retry')} clickAction={retry} />
  return (
    <div className="pb-3">
      {reasons.map((reason) => (
        <Line
          key={reason}
          icon={<Icon icon={TriangleAlert} color="warning" />}
          action={
            reason === 'conflict' ? (
              <Button
                variant="ghost"
                size="sm"
                label={t('sync.look')}
                onClick={() => void navigate({ to: '/trash' })}
              />
            ) : (
              reason === heldBy && again
            )
          }
        >
          {t(`sync.health.failure.${reason}`)}
        </Line>
      ))}
      {!heldBy && (
        <Line
          icon={isWorking ? <Spinner size="sm" shade="subtle" /> : <Icon icon={CircleCheck} />}
          action={again}
        >
          {isWorking ? (
            t('sync.health.working')
          ) : (
            <>
              {t(reasons.length > 0 ? 'sync.health.rest' : 'sync.feedback.complete')}{' '}
              {checkedAt !== null && (
                <span className="text-sm text-(--color-text-secondary) tabular-nums">
                  {time.format(checkedAt)}
                </span>
              )}
            </>
          )}
        </Line>
      )}
      {storage && storage.limitBytes > 0 && (
        <Line
          icon={<Icon icon={Cloud} />}
          action={
            <span className="text-sm text-(--color-text-secondary) tabular-nums">
              {formatBytes(storage.usedBytes, lang)} / {formatBytes(storage.limitBytes, lang)}
            </span>
          }
        >
          <span className="flex items-center gap-4">
            {t('sync.health.storage')}
            <span className="max-w-60 grow">
              <ProgressBar
                label={t('sync.health.storage')}
                isLabelHidden
                value={Math.min(100, (100 * storage.usedBytes) / storage.limitBytes)}
              />
            </span>
          </span>
        </Line>
      )}
    </div>
  )
}

/**
 * The icon is hidden from screen readers, so the children must say in words what it shows. An
 * action of false draws nothing.
 */
function Line({ icon, action, children }: { icon: ReactNode; action: ReactNode; children: ReactNode }) {
  return (
    <div className="flex min-h-9 items-center gap-2">
      <span aria-hidden="true" className="flex w-5 justify-center">
        {icon}
      </span>
      <div className="min-w-0 grow">{children}</div>
      {action}
    </div>
  )
}
