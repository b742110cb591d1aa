// Chapters that earlier versions had written one after another, outside of any conversation. Nobody writes in this way any
// more; what came of it can still be read.

export type HostedBatchStatus = 'running' | 'pausing' | 'paused' | 'cancelling' | 'cancelled' | 'completed'
export type HostedUnitStatus = 'pending' | 'running' | 'prose_committed' | 'synced' | 'blocked' | 'failed'
/** What the consistency review has said of the chapter since. */
export type HostedReviewStatus = 'pending' | 'completed' | 'failed' | 'skipped' | 'none'

export interface HostedBatchOverview {
  id: string
  projectId: string
  originSessionId: string | null
  originRunId: string | null
  launchToolInstanceId: string | null
  approvedPlanHash: string
  /** Whatever has not ended here never will. */
  status: HostedBatchStatus
  pauseReason: 'blocked' | 'unit_failed' | 'interrupted' | 'author_paused' | null
  pauseMessage: string | null
  providerId: string
  modelId: string
  /** The computer slept meanwhile. */
  suspendedDuringRun: boolean
  counts: {
    total: number
    pending: number
    running: number
    blocked: number
    failed: number
    proseDoneCount: number
    syncedCount: number
  }
  /** In the order of the plan. */
  units: HostedBatchUnit[]
  createdAt: number
  updatedAt: number
  finishedAt: number | null
}

/** One chapter of a batch. */
export interface HostedBatchUnit {
  id: string
  chapterId: string
  /** Null once the chapter is deleted. */
  chapterTitle: string | null
  unitIndex: number
  /** "synced": the story has its records, too. */
  status: HostedUnitStatus
  blockerMessage: string | null
  resumeNote: string | null
  handoffNote: string | null
  reviewStatus: HostedReviewStatus
  wordCount: number | null
  budgetEpoch: number
  createdAt: number
  updatedAt: number
  /** The latest ones, oldest first. */
  attempts: HostedBatchAttempt[]
  attemptCount: number
}

export interface HostedBatchAttempt {
  id: string
  attemptIndex: number
  mode: 'full' | 'sync_only'
  budgetEpoch: number
  childSessionId: string | null
  childRunId: string | null
  providerId: string | null
  modelId: string | null
  injectedResumeNote: string | null
  outcome: 'completed' | 'failed' | 'aborted' | 'blocked' | null
  proseCommitted: boolean
  synced: boolean
  failureClass: string | null
  failureDetail: string | null
  startedAt: number | null
  finishedAt: number | null
}

export interface HostedBatchFacts {
  total: number
  proseDone: number
  synced: number
  unsyncedWritten: number
  unwritten: number
  words: number
  reviewPending: number
  reviewCompleted: number
  reviewFailed: number
  reviewNone: number
}

export const isWritten = ({ status }: Pick<HostedBatchUnit, 'status'>): boolean =>
  status === 'prose_committed' || status === 'synced'

/** What notifications and pages say of a batch. */
export function summarizeHostedBatchFacts({
  counts,
  units,
}: Pick<HostedBatchOverview, 'counts' | 'units'>): HostedBatchFacts {
  const { total, proseDoneCount: proseDone, syncedCount: synced } = counts
  const reviews = { pending: 0, completed: 0, failed: 0, skipped: 0, none: 0 }
  for (const unit of units) if (isWritten(unit)) reviews[unit.reviewStatus]++
  return {
    total,
    proseDone,
    synced,
    unsyncedWritten: Math.max(0, proseDone - synced),
    unwritten: Math.max(0, total - proseDone),
    words: units.reduce((sum, { wordCount }) => sum + (wordCount ?? 0), 0),
    reviewPending: reviews.pending,
    reviewCompleted: reviews.completed,
    reviewFailed: reviews.failed,
    reviewNone: reviews.skipped + reviews.none,
  }
}

export interface HostedBatchRequests {
  hostedBatchGetOverviewByBatch: { input: { batchId: string }; result: HostedBatchOverview | null }
  /** The one that was written at last, for a week. */
  hostedBatchGetProjectBatch: { input: { projectId: string }; result: HostedBatchOverview | null }
}
