import type { SyncFailureKind } from './chapter-sync-status.ts'
import type { ConflictRequests } from './conflicts.ts'

/** How cloud sync stands for whoever is signed in. */
export interface SyncHealthSnapshot {
  /** Null unless the data of this computer belongs to the account that is signed in. */
  ownerUserId: string | null
  state: 'signed-out' | 'different-account' | 'working' | 'checked' | 'attention'
  syncActive: boolean
  /** Everything has been in the cloud once, and everything there was here. */
  preparation: { complete: boolean }
  failures: SyncFailure[]
  /** When everything was last in line; null before that. */
  checkedAt: number | null
  /** How much the account has in the cloud, as it was last asked. */
  storage: CloudStorage | null
  /** Why the latest figures could not be had: the ones above are of an earlier day. */
  resourceRefreshFailure?: SyncFailureKind
}

export interface CloudStorage {
  usedBytes: number
  limitBytes: number
}

export interface SyncFailure {
  reason: SyncFailureKind | 'picture'
  /** It goes on by itself; any other waits for the author. */
  retrying: boolean
}

/** What an author may gain by switching sync on. */
export interface CloudSyncFacts {
  liveProjectCount: number
  /** Asked only where there is none on the shelf; null when nobody knows. */
  cloudProjectCount: number | null
}

/** What was deleted here and is still in the cloud. */
export interface CloudCleanup {
  id: string
  title: string
  isUnderway: boolean
  failure: SyncFailureKind | null
  createdAt: number
}

/** Whether the cloud is asked again at once, and otherwise why not. */
export interface CleanupRetry {
  queued: boolean
  failure: SyncFailureKind | null
}

/** What became of bringing everything back from the cloud. */
export interface CloudRestore {
  /** The data here belongs to another account, or nobody is signed in. */
  isRefused: boolean
  /** Rows that are new here or say something else now. */
  rows: number
  /** Chapters whose text was had, and those whose text was not. */
  chapters: number
  failedChapters: number
}

export interface SyncRequests extends ConflictRequests {
  syncCleanupList: { input: { offset?: number; limit?: number }; result: CloudCleanup[] }
  syncCleanupRetry: { input: { id: string }; result: CleanupRetry }
  cloudSyncRestoreNow: { input: void; result: CloudRestore }
  syncHealth: { input: { refreshResources?: boolean } | void; result: SyncHealthSnapshot }
  syncRetryNow: { input: void; result: SyncHealthSnapshot }
  cloudSyncNudgeFacts: { input: void; result: CloudSyncFacts }
}
