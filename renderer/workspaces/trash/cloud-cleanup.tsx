import { CloudOff } from 'lucide-react'
import { Button, Icon } from '../../kit/index.ts'
import { quillVane, useRead, useTranslation } from '../../shell/index.ts'
import { TrashRow, TrashTable } from './trash-table.tsx'

export const useCloudCleanup = () =>
  useRead('trash:cleanup', () => quillVane.listCloudCleanup(), { shows: ['conflicts'] }).value ?? []

/** What was deleted here a while ago and is still in the cloud. */
export function CloudCleanupList({ rows }: { rows: ReturnType<typeof useCloudCleanup> }) {
  const { t, lang } = useTranslation()
  if (rows.length === 0) return null
  const day = new Intl.DateTimeFormat(lang, { month: 'numeric', day: 'numeric' })
  return (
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
              clickAction={() => quillVane.retryCloudCleanup({ id })}
            />
          }
        />
      ))}
    </TrashTable>
  )
}
