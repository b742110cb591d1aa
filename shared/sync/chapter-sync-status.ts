/**
 * Holds the words for the state of cloud sync as constant arrays and derives the types from them,
 * so that list and type cannot drift apart. A chapter's status nests the record of a sync run, or
 * null.
 */
export const CLOUD_SYNC_MODES = ['off', 'on'] as const
export const CLOUD_LIFECYCLES = ['signed_out', 'active', 'available_off'] as const
export const SYNC_BLOCKED_REASONS = ['signed_out'] as const
/**
 * Without `as const` the type below would widen to any string, and a misspelt reason would
 * compile.
 */
export const SYNC_FAILURES = [
  'storage-limit',
  'metadata-limit',
  'document-limit',
  'history-limit',
  'payload-limit',
  'resource-limit',
  'timeout',
  'fence',
  'cancelled',
  'network',
  'invalid',
  'conflict',
  'permission',
  'newer-version',
  'unknown',
] as const
export type SyncFailureKind = (typeof SYNC_FAILURES)[number]

/** How far a chapter's body has come on its way to the cloud copy. Times are milliseconds since the epoch. */
export interface ChapterSyncStatus {
  chapterId: string
  /**
   * Test for null before reading `failure`, which has no word for success.
   */
  syncFailure: SyncRunStatus | null
  cloudSyncEnabled: boolean
  loggedIn: boolean
  lastLocalSaveAt: number | null
  lastSyncedAt: number | null
  pendingPushCount: number
  cloudSyncMode: (typeof CLOUD_SYNC_MODES)[number]
  cloudLifecycle: (typeof CLOUD_LIFECYCLES)[number]
  blockedReason: (typeof SYNC_BLOCKED_REASONS)[number] | null
  retentionExpiresAt: number | null
}

export interface SyncRunStatus {
  failure: SyncFailureKind
  attempt: number
  lastAttemptAt: number
  lastSuccessAt: number | null
  retryAt: number | null
  unresolvedCount: number
}
