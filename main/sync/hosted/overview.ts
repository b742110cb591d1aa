/*
 * Reads hosted batches from the database and shapes them for pages, notifications and reviews.
 * getHostedBatchOverview does the main work: it reads the batch, then its units in order, and for
 * each of them the title, the attempts and the state of the newest review. The lookup by novel
 * picks an id and hands it on to that function, while findHostedBatch goes the other way, from a
 * chapter and a run to a batch.
 */
import type {
  HostedBatchAttempt,
  HostedBatchOverview,
  HostedBatchUnit,
  HostedReviewStatus,
} from '../../../shared/sync/hosted-batches.ts'
import { presentChapterId } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'

/** After a week the work home belongs to the novel again. */
export const RECENT_HOSTED_BATCH_WINDOW_MS = 7 * 24 * 60 * 60_000

export function getHostedBatchOverview(connection: Connection, batchId: string): HostedBatchOverview | null {
  const batch = connection
    .prepare(
      `SELECT id, project_id AS projectId, origin_session_id AS originSessionId, origin_run_id AS originRunId,
         launch_tool_instance_id AS launchToolInstanceId, approved_plan_hash AS approvedPlanHash, status,
         pause_reason AS pauseReason, pause_message AS pauseMessage, provider_id AS providerId,
         model_id AS modelId, suspended_during_run AS suspendedDuringRun, created_at AS createdAt,
         updated_at AS updatedAt, finished_at AS finishedAt
       FROM hosted_batches WHERE id = ?`,
    )
    .get(batchId) as (BatchRow & { suspendedDuringRun: number }) | undefined
  if (!batch) return null
  const units = readUnits(connection, batchId)
  // A synced unit counts as done prose, too, so syncedCount is part of proseDoneCount. A status
  // not named below shows up in the total alone.
  const count = (...wanted: string[]) => units.filter(({ status }) => wanted.includes(status)).length
  return {
    ...batch,
    suspendedDuringRun: batch.suspendedDuringRun === 1,
    counts: {
      total: units.length,
      pending: count('pending'),
      running: count('running'),
      blocked: count('blocked'),
      failed: count('failed'),
      proseDoneCount: count('prose_committed', 'synced'),
      syncedCount: count('synced'),
    },
    units,
  }
}

/** The batch of this novel that ended last, or was worked on last, unless that is long ago. */
export function getProjectActiveOrRecentHostedBatch(
  connection: Connection,
  projectId: string,
  now: number,
): HostedBatchOverview | null {
  // A batch is dated by its end, or by its last update while it has none, and a date exactly a
  // week back still counts. Of two with the same date, the higher rowid wins.
  const batchId = connection
    .prepare(
      `SELECT id FROM hosted_batches WHERE project_id = ? AND coalesce(finished_at, updated_at) >= ?
       ORDER BY coalesce(finished_at, updated_at) DESC, rowid DESC LIMIT 1`,
    )
    .pluck()
    .get(projectId, now - RECENT_HOSTED_BATCH_WINDOW_MS) as string | undefined
  return batchId === undefined ? null : getHostedBatchOverview(connection, batchId)
}

export function findHostedBatch(
  connection: Connection,
  { chapterId, runId }: { chapterId: string; runId: string },
): string | null {
  // Both have to match within one unit. The chapter is compared by the id stored in the unit, not
  // by the present one that readUnits puts in its place.
  const batchId = connection
    .prepare(
      `SELECT batch_id FROM hosted_batch_units unit JOIN hosted_batch_unit_attempts attempt ON unit_id = unit.id
       WHERE chapter_id = ? AND child_run_id = ?`,
    )
    .pluck()
    .get(chapterId, runId) as string | undefined
  return batchId ?? null
}

type BatchRow = Omit<HostedBatchOverview, 'suspendedDuringRun' | 'counts' | 'units'>
type UnitRow = Omit<HostedBatchUnit, 'chapterTitle' | 'reviewStatus' | 'attempts' | 'attemptCount'>
/**
 * SQLite has no booleans: these two come as 0 or 1 and become true or false in readAttempts.
 */
type AttemptRow = Omit<HostedBatchAttempt, 'proseCommitted' | 'synced'> & {
  proseCommitted: number
  synced: number
}

function readUnits(connection: Connection, batchId: string): HostedBatchUnit[] {
  const rows = connection
    .prepare(
      `SELECT id, chapter_id AS chapterId, unit_index AS unitIndex, status, blocker_message AS blockerMessage,
         resume_note AS resumeNote, handoff_note AS handoffNote, word_count AS wordCount,
         budget_epoch AS budgetEpoch, created_at AS createdAt, updated_at AS updatedAt
       FROM hosted_batch_units WHERE batch_id = ? ORDER BY unit_index`,
    )
    .all(batchId) as UnitRow[]
  // Prepared once and run for each unit. A chapter that is missing or deleted yields no row, and
  // its title becomes null.
  const titleOf = connection.prepare('SELECT title FROM chapters WHERE id = ? AND deleted_at IS NULL').pluck()
  return rows.map((row) => {
    // A chapter that its author has brought back from the trash has another id.
    const chapterId = presentChapterId(connection, row.chapterId)
    const attempts = readAttempts(connection, row.id)
    // The stored row goes first so that the present chapter id replaces its own. The review lookup
    // still gets the row as stored, since it needs both ids.
    return {
      ...row,
      chapterId,
      chapterTitle: (titleOf.get(chapterId) as string | undefined) ?? null,
      reviewStatus: readReviewStatus(connection, row, chapterId),
      attempts,
      attemptCount: attempts.length,
    }
  })
}

/**
 * Oldest first: whoever wants the latest attempts, as forDisplay does, cuts from the end.
 */
function readAttempts(connection: Connection, unitId: string): HostedBatchAttempt[] {
  const rows = connection
    .prepare(
      `SELECT id, attempt_index AS attemptIndex, mode, budget_epoch AS budgetEpoch,
         child_session_id AS childSessionId, child_run_id AS childRunId, provider_id AS providerId,
         model_id AS modelId, injected_resume_note AS injectedResumeNote, outcome,
         prose_committed AS proseCommitted, synced, failure_class AS failureClass,
         failure_detail AS failureDetail, started_at AS startedAt, finished_at AS finishedAt
       FROM hosted_batch_unit_attempts WHERE unit_id = ? ORDER BY attempt_index`,
    )
    .all(unitId) as AttemptRow[]
  return rows.map((row) => ({
    ...row,
    proseCommitted: row.proseCommitted === 1,
    synced: row.synced === 1,
  }))
}

/**
 * Job statuses as the overview tells them. One that is not listed comes out as none.
 */
const REVIEWS: Partial<Record<string, HostedReviewStatus>> = {
  pending: 'pending',
  completed: 'completed',
  review_failed: 'failed',
  no_model_provider: 'failed',
  missing_credential: 'failed',
  skipped_disabled: 'skipped',
}

/** By the newest review since the chapter became part of the batch. */
function readReviewStatus(
  connection: Connection,
  { chapterId, createdAt }: UnitRow,
  presentId: string,
): HostedReviewStatus {
  // Reviews may be filed under the old id or the present one of a restored chapter; otherwise both
  // are the same. With a unit created at 10, a review from 5 is ignored, and one that failed at 20
  // is chosen over a superseded one from 30.
  const job = connection
    .prepare(
      `SELECT status, failure_detail AS failureDetail FROM consistency_review_jobs
       WHERE chapter_id IN (?, ?) AND status <> 'superseded' AND created_at >= ?
       ORDER BY created_at DESC, rowid DESC LIMIT 1`,
    )
    .get(chapterId, presentId, createdAt) as { status: string; failureDetail: string | null } | undefined
  // A text that was reviewed before needs no second review; whatever else is noted beside a completed one says why there was none.
  if (job?.status === 'completed' && ![null, 'already_scanned'].includes(job.failureDetail)) return 'skipped'
  return REVIEWS[job?.status ?? ''] ?? 'none'
}
