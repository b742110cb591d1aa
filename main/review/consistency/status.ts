import type { ChapterReviewState, ChapterReviewStatus } from '../../../shared/review/index.ts'
import { hashChapterContent } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { getAppPreferences } from '../../shell/index.ts'
import { hasReturnedFindings } from './findings.ts'
import { buildConsistencyReviewInput } from './input.ts'
import { CHAPTER_NOT_FOUND, findLatestReviewJob, findReviewJob, hasFailed, type ReviewJob } from './jobs.ts'

/** How the last review of a chapter stands to what the chapter says now. */
export function readChapterReviewStatus(
  connection: Connection,
  chapterId: string,
  plainText: string,
): ChapterReviewState {
  const job = findLatestReviewJob(connection, chapterId)
  const found = job ? statusOf(connection, job, plainText) : 'not_checked'
  // Whoever wants no reviews gets none by settling the chapter either.
  const isOver = found === 'completed' || getAppPreferences(connection).consistencyReviewEnabled
  const consistencyStatus = isOver ? found : 'skipped'
  const failureReason = consistencyStatus === 'failed' ? (job!.failureDetail ?? job!.status) : null
  return { consistencyStatus, failureReason }
}

function statusOf(connection: Connection, job: ReviewJob, plainText: string): ChapterReviewStatus {
  if (job.status === 'pending') return 'pending'
  // Reviews are wanted again by now, or the chapter is back from the trash.
  if (job.status === 'skipped_disabled' || job.failureDetail === CHAPTER_NOT_FOUND) return 'not_checked'
  if (job.failureDetail === 'skipped_empty')
    return job.chapterContentHash === hashChapterContent(plainText) ? 'skipped' : 'not_checked'
  if (hasFailed(job)) return 'failed'
  if (hasReturnedFindings(connection, job.chapterId, hashChapterContent(plainText))) return 'stale'
  return reviewStands(connection, job, plainText) ? 'completed' : 'stale'
}

/** A text is compared quickly, and all that the story has established before it is not. */
function reviewStands(connection: Connection, job: ReviewJob, plainText: string): boolean {
  if (job.reviewInputHash === null || job.chapterContentHash !== hashChapterContent(plainText)) return false
  return (
    buildConsistencyReviewInput(connection, { ...job, plainText })?.reviewInputHash === job.reviewInputHash
  )
}

/** For notifications, which go by what is stored. */
export function isReviewCurrent(connection: Connection, jobId: string): boolean {
  const job = findReviewJob(connection, jobId)
  const plainText = connection
    .prepare("SELECT coalesce(plain_text, '') FROM chapters WHERE id = ?")
    .pluck()
    .get(job?.chapterId) as string | undefined
  return job !== null && plainText !== undefined && reviewStands(connection, job, plainText)
}
