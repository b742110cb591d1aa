import { ErrorState, HostedBatch, useHostedBatch, useTranslation } from '../../shell/index.ts'

/** What was written in a batch. One that is gone has no notification that leads anywhere. */
export function BatchDetail({ batchId }: { batchId: string }) {
  const { t } = useTranslation()
  const { value: overview, error, refresh } = useHostedBatch(batchId)
  if (overview) return <HostedBatch overview={overview} />
  if (error === undefined) return null
  return <ErrorState retry={refresh}>{t('notifications.loadFailed')}</ErrorState>
}
