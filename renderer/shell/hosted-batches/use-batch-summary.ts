/*
 * Hands components a function that turns a batch's status and counts into one translated line.
 */
import type { HostedBatchOverview } from '../../../shared/sync/hosted-batches.ts'
import { useTranslation } from '../i18n/use-translation.ts'

/** How a batch has ended, in one line. */
export function useBatchSummary(): (overview: HostedBatchOverview) => string {
  const { t } = useTranslation()
  // With 3 of 5 chapters done, a completed batch reads “3 of 5 chapters written.”; any other
  // status takes the cancelled wording.
  return ({ status, counts: { total, proseDoneCount: done } }) =>
    t(status === 'completed' ? 'hostedBatch.card.completedSummary' : 'hostedBatch.card.cancelledSummary', {
      done,
      total,
    })
}
