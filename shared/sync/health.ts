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
}

export interface SyncFailure {
  reason: SyncFailureKind
  /** It goes on by itself; any other waits for the author. */
  retrying: boolean
}

/** What an author may gain by switching sync on. */
export interface CloudSyncFacts {
  liveProjectCount: number
  /** Asked only where there is none on the shelf; null when nobody knows. */
  cloudProjectCount: number | null
}

export interface SyncRequests extends ConflictRequests {
  syncHealth: { input: void; result: SyncHealthSnapshot }
  syncRetryNow: { input: void; result: SyncHealthSnapshot }
  cloudSyncNudgeFacts: { input: void; result: CloudSyncFacts }
}
