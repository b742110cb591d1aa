/*
 * Lists deleted items that are still waiting to be cleared from the cloud, each with its state or
 * last failure and a retry button. The rows and the page state come from useCloudCleanup, which
 * the caller runs and passes down, so the list itself fetches nothing. A retry goes through
 * useAction, and whatever stops it is told in one message below the table.
 */
import { CloudOff } from 'lucide-react'
import { useState } from 'react'
import type { SyncFailureKind } from '../../../shared/sync/chapter-sync-status.ts'
import { Button, Icon } from '../../kit/index.ts'
import { quillVane, StatusMessage, useAction, useTranslation } from '../../shell/index.ts'
import { TrashPages, TrashRow, TrashTable } from './trash-table.tsx'
import { usePages } from './use-trash.ts'

export const useCloudCleanup = () =>
  usePages('cleanup', (part) => quillVane.listCloudCleanup(part), { shows: ['conflicts'] })

/** What was deleted here a while ago and is still in the cloud. */
export function CloudCleanupList({
  cleanup: { rows, pages },
}: {
  cleanup: ReturnType<typeof useCloudCleanup>
}) {
  const { t, lang } = useTranslation()
  const [refused, setRefused] = useState<SyncFailureKind | null>(null)
  const retrying = useAction(async (id: string) => {
    // Drops the last refusal first, so its message does not stand there while a new attempt runs.
    setRefused(null)
    // A retry fails in two ways: the call throws and the error is in retrying.error, or it
    // resolves with a failure kind that has to be kept here.
    const { failure } = await quillVane.retryCloudCleanup({ id })
    setRefused(failure)
  }, 'trash.purgeFailed')
  // An empty page after the first is still drawn, because its pager is the way back to the earlier
  // ones.
  if (rows.length === 0 && pages.page === 0) return null
  const error = retrying.error ?? (refused && t(`sync.health.failure.${refused}`))
  const day = new Intl.DateTimeFormat(lang, { month: 'numeric', day: 'numeric' })
  return (
    <>
      <TrashTable id="trash-cleanup" title={t('sync.cleanup.title')} about="" end="">
        {rows.map(({ id, title, isUnderway, failure, createdAt }) => (
          <TrashRow
            key={id}
            picture={<Icon icon={CloudOff} />}
            name={title}
            about={
              failure
                ? t(`sync.health.failure.${failure}`)
                : t(isUnderway ? 'sync.cleanup.underway' : 'sync.cleanup.queued')
            }
            end={day.format(createdAt)}
            actions={
              <Button
                variant="secondary"
                size="sm"
                label={t('common.retry')}
                isDisabled={retrying.isPending}
                onClick={() => void retrying.run(id)}
              />
            }
          />
        ))}
      </TrashTable>
      <TrashPages {...pages} />
      {error && (
        <StatusMessage tone="error" className="mt-4">
          {error}
        </StatusMessage>
      )}
    </>
  )
}
