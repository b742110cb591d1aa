import {
  SYNC_FAILURES,
  type SyncFailureKind,
  type SyncRunStatus,
} from '../../../shared/sync/chapter-sync-status.ts'
import { type Connection, type Env, type LocalDatabase, statement, systemEnv } from '../../runtime/index.ts'
import { classifySyncFailure } from './failures.ts'
import { BACKOFF_BASE_MS, BACKOFF_MAX_MS, MAX_ATTEMPTS } from './limits.ts'

/** What was run: all rows of an account, all its pictures, or the text of one chapter. */
export interface SyncScope {
  ownerUserId: string
  channel: 'metadata' | 'yjs' | 'media'
  /** "account", or the chapter's id. */
  scopeId: string
}

/** These stay as they are until the author does something about them. */
const BY_HAND: readonly SyncFailureKind[] = ['invalid', 'payload-limit', 'permission', 'conflict', 'fence']

/** A refusal is the session's trouble, which the run of all rows tells. No single chapter waits for its author because of it. */
const waitsForAuthor = ({ channel }: SyncScope, failure: SyncFailureKind) =>
  BY_HAND.includes(failure) && !(failure === 'permission' && channel === 'yjs')

interface RunRow {
  attempt: number
  lastAttemptAt: number
  lastSuccessAt: number | null
  failure: string | null
  retryAt: number | null
  unresolvedCount: number
}

function readRun(connection: Connection, { ownerUserId, channel, scopeId }: SyncScope): RunRow | undefined {
  return statement(
    connection,
    `SELECT attempt_count AS attempt, last_attempt_at AS lastAttemptAt, last_success_at AS lastSuccessAt,
       failure_code AS failure, retry_at AS retryAt, unresolved_count AS unresolvedCount
     FROM sync_run_state WHERE owner_user_id = ? AND channel = ? AND scope_id = ?`,
  ).get(ownerUserId, channel, scopeId) as RunRow | undefined
}

/** How the last run failed; null when it did not. */
export function readSyncFailure(connection: Connection, scope: SyncScope): SyncRunStatus | null {
  const run = readRun(connection, scope)
  return run?.failure ? { ...run, failure: safeSyncFailure(run.failure) } : null
}

/** A newer program may have stored a word that this one does not know. */
export function safeSyncFailure(stored: string): SyncFailureKind {
  return SYNC_FAILURES.find((failure) => failure === stored) ?? 'unknown'
}

/** Whether a run may begin by itself: a failed one waits for its time, or for the author. */
export function syncRetryReady(connection: Connection, scope: SyncScope, now: number): boolean {
  const run = readRun(connection, scope)
  return !run?.failure || (run.retryAt !== null && run.retryAt <= now)
}

export function recordSyncRunOutcome(
  connection: Connection,
  scope: SyncScope,
  failure: SyncFailureKind | null,
  unresolvedCount: number,
  env: Pick<Env, 'now'> = systemEnv,
): void {
  const { ownerUserId, channel, scopeId } = scope
  const before = readRun(connection, scope)
  const attempt = failure ? Math.min((before?.attempt ?? 0) + 1, MAX_ATTEMPTS) : 0
  const delay = Math.min(BACKOFF_MAX_MS, BACKOFF_BASE_MS * 2 ** attempt)
  const now = env.now()
  statement(
    connection,
    `INSERT OR REPLACE INTO sync_run_state (
       owner_user_id, channel, scope_id, attempt_count, last_attempt_at, last_success_at, failure_code, retry_at,
       unresolved_count
     ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    ownerUserId,
    channel,
    scopeId,
    attempt,
    now,
    failure ? (before?.lastSuccessAt ?? null) : now,
    failure,
    failure && !waitsForAuthor(scope, failure) ? now + delay : null,
    unresolvedCount,
  )
}

/** Lets a run begin at once that has failed, also one that waits for the author. */
export function forgetSyncRun(connection: Connection, { ownerUserId, channel, scopeId }: SyncScope): void {
  statement(
    connection,
    'DELETE FROM sync_run_state WHERE owner_user_id = ? AND channel = ? AND scope_id = ?',
  ).run(ownerUserId, channel, scopeId)
}

/** The author has decided all there was to decide. Nobody has to wait for the next run to read so. */
export function noteNoConflict(connection: Connection): void {
  connection
    .prepare(
      "UPDATE sync_run_state SET failure_code = NULL, attempt_count = 0 WHERE failure_code = 'conflict'",
    )
    .run()
}

/** Runs something and keeps how it went, for whoever asks later. */
export async function runTrackedSync<T>(
  db: LocalDatabase,
  scope: SyncScope,
  isCurrent: () => boolean,
  run: () => Promise<T>,
  countUnresolved: (connection: Connection) => number,
  env: Pick<Env, 'now'> = systemEnv,
): Promise<T> {
  const record = (failure: SyncFailureKind | null) =>
    db.enqueueWrite((connection) => {
      if (isCurrent()) recordSyncRunOutcome(connection, scope, failure, countUnresolved(connection), env)
    })
  try {
    const result = await run()
    await record(null)
    return result
  } catch (error) {
    // What went wrong first says more than a closed database.
    await record(classifySyncFailure(error)).catch(() => {})
    throw error
  }
}
