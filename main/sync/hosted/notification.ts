import { summarizeHostedBatchFacts } from '../../../shared/sync/hosted-batches.ts'
import type { Connection } from '../../runtime/index.ts'
import { projectTaskNotification } from '../../shell/index.ts'
import { getHostedBatchOverview } from './overview.ts'

/**
 * Tells in the notification of a batch how far the reviews of its chapters are. False for one that an earlier version has left
 * in the middle: nobody goes on with it, so each review speaks for itself.
 */
export function projectHostedNotification(connection: Connection, batchId: string, now: number): boolean {
  const overview = getHostedBatchOverview(connection, batchId)
  if (overview?.status !== 'completed') return false
  const { proseDone, reviewPending } = summarizeHostedBatchFacts(overview)
  projectTaskNotification(
    connection,
    {
      sourceKey: `batch:${batchId}`,
      kind: 'hosted-batch',
      outcome: reviewPending > 0 ? 'completed_review_pending' : 'completed',
      attention: 'unread',
      count: proseDone,
      target: { kind: 'batch', projectId: overview.projectId, batchId },
    },
    now,
  )
  return true
}
