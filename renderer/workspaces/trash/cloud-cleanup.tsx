import { CloudOff } from 'lucide-react'
import type { CloudCleanup } from '../../../shared/sync/health.ts'
import { Button, Icon } from '../../kit/index.ts'
import { quillVane, StatusMessage, useAction, useRead, useTranslation } from '../../shell/index.ts'
import { TrashRow, TrashTable } from './trash-table.tsx'

export const useCloudCleanup = () =>
  useRead('trash:cleanup', () => quillVane.listCloudCleanup(), { shows: ['conflicts'] })

/** What was deleted here a while ago and is still in the cloud. */
export function CloudCleanupList({ rows }: { rows: readonly CloudCleanup[] }) {
  const { t, lang } = useTranslation()
  const retrying = useAction((id: string) => quillVane.retryCloudCleanup({ id }), 'trash.purgeFailed')
  if (rows.length === 0) return null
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
      {retrying.error && (
        <StatusMessage tone="error" className="mt-4">
          {retrying.error}
        </StatusMessage>
      )}
    </>
  )
}
