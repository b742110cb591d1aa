/*
 * Keeps the queue of consistency reviews and their outcomes in one table. Settling a chapter
 * captures its model and plan and queues a job; whoever runs the jobs takes the next due one, then
 * either puts it off with awaitRest or ends it with finishJob, which also notifies the author.
 * Each update here applies to pending rows only, so a job that was superseded or has ended keeps
 * its state even if a late result arrives.
 */
import type { ModelChoice } from '../../../shared/assistant/index.ts'
import { parsedJson } from '../../../shared/json.ts'
import type { ConsistencyReviewReceipt } from '../../../shared/review/index.ts'
import { getActivePlanSet, readRunTurnContext, requireRun } from '../../assistant/record/index.ts'
import { resolveAsideModel } from '../../models/index.ts'
import { type Connection, type Env, noteChange, statement, systemEnv } from '../../runtime/index.ts'
import { getAppPreferences, publishNotification } from '../../shell/index.ts'
import { reviewPorts } from '../ports.ts'
import { countOpenFindings, listChapterFindings } from './findings.ts'
import type { ChapterPlanSnapshot } from './input.ts'

// Which chapters are still to be reviewed, and how earlier reviews ended. A chapter waits for one review at most.

type ConsistencyReviewJobStatus =
  | 'pending'
  | 'completed'
  | 'skipped_disabled'
  | 'superseded'
  | 'no_model_provider'
  | 'missing_credential'
  | 'review_failed'

/**
 * Both model ids are null when the chapter was settled without a model.
 */
export interface ReviewJob {
  id: string
  projectId: string
  chapterId: string
  status: ConsistencyReviewJobStatus
  providerId: string | null
  modelId: string | null
  planSnapshot: ChapterPlanSnapshot | null
  reviewInputHash: string | null
  /**
   * Not only for failures: a completed job may carry 'already_scanned' or 'skipped_empty'. Only a
   * completed job with null here counts as a real review.
   */
  failureDetail: string | null
  /** Names the text that was reviewed, or for whose rest the review waits. */
  chapterContentHash: string | null
  /**
   * While a job waits for its chapter to rest, the wait is counted from this time.
   */
  updatedAt: number
  batchId: string | null
}

/**
 * The aliases match the fields of ReviewJob, so a row can be used as it comes; only the plan is
 * still JSON text.
 */
const JOBS = `
  SELECT id, project_id AS projectId, chapter_id AS chapterId, status, provider_id AS providerId,
    model_id AS modelId, plan_snapshot_json AS planSnapshot, review_input_hash AS reviewInputHash,
    failure_detail AS failureDetail, chapter_content_hash AS chapterContentHash, updated_at AS updatedAt,
    batch_id AS batchId
  FROM consistency_review_jobs`

/**
 * A missing row gives null. A job without a plan goes through the parser as the text 'null' and so
 * comes out as null too.
 */
function toJob(row: unknown): ReviewJob | null {
  if (!row) return null
  const job = row as Omit<ReviewJob, 'planSnapshot'> & { planSnapshot: string | null }
  return { ...job, planSnapshot: (parsedJson(job.planSnapshot ?? 'null') as ChapterPlanSnapshot) ?? null }
}

export const findReviewJob = (connection: Connection, id: string): ReviewJob | null =>
  toJob(statement(connection, `${JOBS} WHERE id = ?`).get(id))

/**
 * The rowid decides between jobs created at the same time, as when a chapter is settled twice in a
 * row.
 */
export const findLatestReviewJob = (connection: Connection, chapterId: string): ReviewJob | null =>
  toJob(
    statement(connection, `${JOBS} WHERE chapter_id = ? ORDER BY created_at DESC, rowid DESC LIMIT 1`).get(
      chapterId,
    ),
  )

/** A chapter that was changed under its review is tried again when its author has left it alone for so long. */
const REST_MS = 5 * 60_000

/**
 * Has to begin with the bare column, since reviewSettledChapter puts the table's alias directly
 * before it.
 */
const PENDING = `status = 'pending'`
/**
 * A pending job has a content hash only after awaitRest. Without one it is due at 0, that is at
 * once; with one and an updated_at of 1,000,000 it is due at 1,300,000.
 */
const WAITS_UNTIL = `iif(chapter_content_hash IS NULL, 0, updated_at + ${REST_MS})`

/** The oldest one that need not wait, and is none of those to pass over. */
export const nextPendingJob = (
  connection: Connection,
  now: number,
  passedOver: ReadonlySet<string>,
): ReviewJob | null =>
  toJob(
    statement(
      connection,
      `${JOBS} WHERE ${PENDING} AND ${WAITS_UNTIL} <= ? AND id NOT IN (SELECT value FROM json_each(?))
       ORDER BY created_at, rowid LIMIT 1`,
    ).get(now, JSON.stringify([...passedOver])),
  )

/** When the next one has waited long enough; null when there is none. */
export const nextReviewTime = (connection: Connection): number | null =>
  statement(connection, `SELECT min(${WAITS_UNTIL}) FROM consistency_review_jobs WHERE ${PENDING}`)
    .pluck()
    .get() as number | null

/** Lets a review wait until its chapter rests in this text. */
export function awaitRest(
  connection: Connection,
  { id }: ReviewJob,
  chapterContentHash: string,
  env: Env = systemEnv,
): void {
  // Each call sets updated_at anew and so starts the five minutes from the beginning. A job that
  // is no longer pending is left as it is.
  statement(
    connection,
    `UPDATE consistency_review_jobs SET chapter_content_hash = ?, updated_at = ? WHERE id = ? AND ${PENDING}`,
  ).run(chapterContentHash, env.now(), id)
}

interface ConsistencyReviewIntent {
  projectId: string
  chapterId: string
  model: ModelChoice | null
  planSnapshot: ChapterPlanSnapshot | null
  batchId: string | null
}

/** Takes the place of a review for which the chapter still waits. Answers whether there will be one. */
export function enqueueConsistencyReviewJob(
  connection: Connection,
  { projectId, chapterId, model, planSnapshot, batchId }: ConsistencyReviewIntent,
  env: Env = systemEnv,
): boolean {
  // One reading of the clock serves the old job's end and the new job's start.
  const now = env.now()
  // Must come before the insert, or it would supersede the new job as well. The old one ends
  // without a notification, as finishJob is not involved.
  statement(
    connection,
    `UPDATE consistency_review_jobs SET status = 'superseded', updated_at = ? WHERE chapter_id = ? AND ${PENDING}`,
  ).run(now, chapterId)
  const id = env.uuid()
  // The content hash is left out, so the new job need not wait for a rest. A missing plan is
  // stored as null and not as JSON text.
  statement(
    connection,
    `INSERT INTO consistency_review_jobs (
       id, project_id, chapter_id, status, provider_id, model_id, plan_snapshot_json, created_at, updated_at,
       batch_id
     ) VALUES (?, ?, ?, 'pending', ?, ?, ?, ?, ?, ?)`,
  ).run(
    id,
    projectId,
    chapterId,
    model?.providerId ?? null,
    model?.modelId ?? null,
    planSnapshot && JSON.stringify(planSnapshot),
    now,
    now,
    batchId,
  )
  noteChange(connection, projectId, 'findings')
  // The row is written even without a model, so that this end is on record and the author is told
  // of it through finishJob.
  if (!model) finishJob(connection, id, { status: 'no_model_provider' }, env)
  return model !== null
}

/**
 * The two excluded states are set by enqueueConsistencyReviewJob alone.
 */
interface JobEnd {
  status: Exclude<ConsistencyReviewJobStatus, 'pending' | 'superseded'>
  /** Why it failed, or why no model was asked. */
  failureDetail?: string
  reviewInputHash?: string
  chapterContentHash?: string
}

/** Ends a review once, and tells its author. */
export function finishJob(connection: Connection, id: string, end: JobEnd, env: Env = systemEnv): void {
  // The nulls come first and are overridden by what the end names. A hash left by awaitRest is
  // therefore cleared unless the end brings its own.
  const { changes } = statement(
    connection,
    `UPDATE consistency_review_jobs SET status = @status, failure_detail = @failureDetail,
       review_input_hash = @reviewInputHash, chapter_content_hash = @chapterContentHash, updated_at = @now
     WHERE id = @id AND ${PENDING}`,
  ).run({
    failureDetail: null,
    reviewInputHash: null,
    chapterContentHash: null,
    ...end,
    id,
    now: env.now(),
  })
  // Somebody else has ended or superseded the job, so there is nothing to announce. This keeps a
  // late result from notifying a second time.
  if (changes === 0) return
  // Read again, so that the notification uses the stored values, including the new updated_at. The
  // update has just matched this row, so it exists.
  const job = findReviewJob(connection, id)!
  noteChange(connection, job.projectId, 'findings')
  projectConsistencyNotification(connection, job)
}

export const CHAPTER_NOT_FOUND = 'chapter_not_found'

/**
 * A review skipped by preference or superseded by a newer one is no failure.
 */
export const hasFailed = ({ status }: ReviewJob): boolean =>
  status === 'review_failed' || status === 'no_model_provider' || status === 'missing_credential'

function projectConsistencyNotification(connection: Connection, job: ReviewJob): void {
  const { id, projectId, chapterId, batchId, status, failureDetail, reviewInputHash, updatedAt } = job
  // For a job of a batch the port may take over the notification; only when it declines is one
  // published for this chapter alone.
  if (batchId && reviewPorts.projectHostedNotification(connection, batchId, updatedAt)) return
  // A completed review with two issues becomes 'findings', unread, with a count of 2; without
  // issues it becomes 'clean' and silent. One completed as 'already_scanned' counts 0 and is a
  // silent 'skipped'.
  const isReviewed = status === 'completed' && failureDetail === null
  const count = isReviewed ? listChapterFindings(connection, chapterId).length : 0
  const reviewed = count > 0 ? 'findings' : 'clean'
  // Whoever has deleted a chapter misses no review of it.
  const isFailure = hasFailed(job) && failureDetail !== CHAPTER_NOT_FOUND
  publishNotification(
    connection,
    {
      sourceKey: `consistency:${id}`,
      kind: 'consistency',
      outcome: isReviewed ? reviewed : isFailure ? status : 'skipped',
      attention: isFailure || count > 0 ? 'unread' : 'silent',
      count,
      target: { kind: 'chapter', projectId, chapterId, reviewInputHash },
      reasonCode: isFailure ? failureDetail : null,
    },
    updatedAt,
  )
}

interface SettledChapter {
  projectId: string
  chapterId: string
  sessionId: string
  runId: string | null
}

/** In the write that settles a chapter. */
export function reviewSettledChapter(
  connection: Connection,
  chapter: SettledChapter,
  env: Env = systemEnv,
): ConsistencyReviewReceipt {
  const { projectId, chapterId } = chapter
  // With reviews switched off nothing is queued and no intent is captured. The answer is also
  // false when a job was queued but had no model.
  const scheduled =
    getAppPreferences(connection).consistencyReviewEnabled &&
    enqueueConsistencyReviewJob(connection, captureConsistencyReviewIntent(connection, chapter), env)
  // Counts the waiting reviews of the project's other chapters, wherever they stand in the book.
  // The join leaves out deleted chapters.
  const pendingEarlierChapters = statement(
    connection,
    `SELECT count(*) FROM consistency_review_jobs jobs
     JOIN chapters ON chapters.id = jobs.chapter_id AND chapters.deleted_at IS NULL
     WHERE jobs.project_id = ? AND jobs.chapter_id <> ? AND jobs.${PENDING}`,
  )
    .pluck()
    .get(projectId, chapterId) as number
  const openFindingsFromCompletedReviews = countOpenFindings(connection, projectId, chapterId)
  return { scheduled, pendingEarlierChapters, openFindingsFromCompletedReviews }
}

function captureConsistencyReviewIntent(
  connection: Connection,
  { projectId, chapterId, sessionId, runId }: SettledChapter,
): ConsistencyReviewIntent {
  const plan = getActivePlanSet(connection, sessionId)
  // Plan and model are fixed now, since either may change before the review runs. A plan set that
  // lacks this chapter still gives its master arc, with null as the chapter's plan. Without a run
  // there is neither model nor batch.
  return {
    projectId,
    chapterId,
    model: runId ? chooseModel(connection, runId) : null,
    planSnapshot: plan && {
      masterArc: plan.masterArc,
      chapterPlan: plan.chapters.find((planned) => planned.chapterId === chapterId) ?? null,
    },
    batchId: runId && reviewPorts.findHostedBatch(connection, { chapterId, runId }),
  }
}

/** The model that the author has chosen for the run, else the one for such work. Should it have gone, the review says so. */
function chooseModel(connection: Connection, runId: string): ModelChoice | null {
  const { providerId, modelId } = requireRun(connection, runId)
  const own = { providerId, modelId }
  // The turn context only tells whether a model was chosen; the ids themselves come from the run.
  return readRunTurnContext(connection, runId)?.model ? own : resolveAsideModel(connection, own, 'complex')
}
