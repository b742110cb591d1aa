/*
 * Contains the English texts for the card and the report of a hosted batch. The two summary texts
 * are the ones the batch summary hook chooses between by status, passing done and total, so those
 * two placeholder names have to match what it passes.
 */
import type { hostedBatches as source } from '../zh-CN/hosted-batches.ts'

/**
 * In unsyncedWarning the count chooses noun and verb alike: 1 gives “1 chapter has no story
 * record”, 3 gives “3 chapters have no story record”. Skipped and none share their English wording
 * but stay separate keys, since the table must cover each key that zh-CN has.
 */
export const hostedBatches = {
  'hostedBatch.card.completedSummary': '{done} of {total} chapters written.',
  'hostedBatch.card.cancelledSummary': 'It stopped with {done} of {total} chapters written.',
  'hostedBatch.card.stoppedAt': '“{title}” was next.',
  'hostedBatch.card.retired': 'There is no hosted writing any more. To go on, ask the assistant.',
  'hostedBatch.card.missing': 'The record of this hosted writing is gone.',
  'hostedBatch.launch.failedSummary': 'It did not begin.',
  'hostedBatch.report.factsSynced': '{synced} with a story record',
  'hostedBatch.report.factsReview': '{pending} in review, {failed} could not be reviewed',
  'hostedBatch.report.unsyncedWarning':
    '{count} {count|chapter|chapters} {count|has|have} no story record. Open one to update it.',
  'hostedBatch.report.suspended': 'The computer slept meanwhile.',
  'hostedBatch.report.handoffTitle': 'Left for later chapters',
  'hostedBatch.report.chapterLabel': '{order}.',
  'hostedBatch.report.chapterDeleted': 'Deleted chapter',
  'hostedBatch.report.unwritten': 'not written',
  'hostedBatch.report.synced': 'with a story record',
  'hostedBatch.report.unsynced': 'without a story record',
  'hostedBatch.report.review.pending': 'in review',
  'hostedBatch.report.review.completed': 'reviewed',
  'hostedBatch.report.review.failed': 'review failed',
  'hostedBatch.report.review.skipped': 'not reviewed',
  'hostedBatch.report.review.none': 'not reviewed',
} satisfies Record<keyof typeof source, string>
