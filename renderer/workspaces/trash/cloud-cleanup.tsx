import { CloudOff } from 'lucide-react'
import { useState } from 'react'
import type { SyncFailureKind } from '../../../shared/sync/chapter-sync-status.ts'
import { Button, Icon } from '../../kit/index.ts'
import {
  quillVane,
  StatusMessage,
  useAction,
  useRead,
  useTranslation,
  WorkspacePagination,
} from '../../shell/index.ts'
import { TrashRow, TrashTable } from './trash-table.tsx'
import { PAGE_LENGTH } from './use-trash.ts'

export function useCloudCleanup() {
  const [page, setPage] = useState(0)
  const read = useRead(
    `trash:cleanup:${page}`,
    async () => {
      // One more than a page, to learn whether there is another.
      const found = await quillVane.listCloudCleanup({ offset: page * PAGE_LENGTH, limit: PAGE_LENGTH + 1 })
      // What stood on the last page is deleted.
      if (page > 0 && found.length === 0) setPage((shown) => (shown === page ? page - 1 : shown))
      return found
    },
    { shows: ['conflicts'] },
  )
  return { ...read, page, setPage }
}

/** What was deleted here a while ago and is still in the cloud. */
export function CloudCleanupList({
  cleanup: { value: found = [], page, setPage },
}: {
  cleanup: ReturnType<typeof useCloudCleanup>
}) {
  const { t, lang } = useTranslation()
  const [refused, setRefused] = useState<SyncFailureKind | null>(null)
  const retrying = useAction(async (id: string) => {
    setRefused(null)
    const { failure } = await quillVane.retryCloudCleanup({ id })
    setRefused(failure)
  }, 'trash.purgeFailed')
  if (found.length === 0 && page === 0) return null
  const error = retrying.error ?? (refused && t(`sync.health.failure.${refused}`))
  const hasNextPage = found.length > PAGE_LENGTH
  const day = new Intl.DateTimeFormat(lang, { month: 'numeric', day: 'numeric' })
  return (
    <>
      <TrashTable id="trash-cleanup" title={t('sync.cleanup.title')} about="" end="">
        {found.slice(0, PAGE_LENGTH).map(({ id, title, isUnderway, failure, createdAt }) => (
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
      {(page > 0 || hasNextPage) && (
        <WorkspacePagination
          page={page + 1}
          totalPages={page + (hasNextPage ? 2 : 1)}
          onPageChange={(next) => setPage(next - 1)}
        />
      )}
      {error && (
        <StatusMessage tone="error" className="mt-4">
          {error}
        </StatusMessage>
      )}
    </>
  )
}
