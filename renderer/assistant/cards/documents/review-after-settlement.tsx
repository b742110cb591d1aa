/*
 * Reads the review figures out of a tool's JSON result and turns them into up to three messages: a
 * review that is scheduled, earlier chapters that still wait, and open findings as a warning.
 * Nothing is drawn when the result holds no such record.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { isRecord, parsedRecord } from '../../../../shared/json.ts'
import { StatusMessage, useTranslation } from '../../../shell/index.ts'

/** A settled chapter is compared with those before it. Says so, and how that stands in the rest of the novel. */
export function ReviewAfterSettlement({ item: { resultPreview } }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { details } = parsedRecord(resultPreview)
  const review = isRecord(details) ? details.consistencyReview : undefined
  if (!isRecord(review)) return null
  // A missing count gives NaN, which `|| 0` turns into 0, so that its message is left out.
  const pending = Number(review.pendingEarlierChapters) || 0
  const findings = Number(review.openFindingsFromCompletedReviews) || 0
  return (
    <>
      {review.scheduled === true && <StatusMessage>{t('ai.assistant.story.reviewScheduled')}</StatusMessage>}
      {pending > 0 && (
        <StatusMessage>{t('ai.assistant.story.reviewsPending', { count: pending })}</StatusMessage>
      )}
      {findings > 0 && (
        <StatusMessage tone="warning">
          {t('ai.assistant.story.openFindings', { count: findings })}
        </StatusMessage>
      )}
    </>
  )
}
