import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'

/** How far the account's rows have been pulled. */
export const METADATA_CURSOR_SCOPE = 'metadata'
/** How far a restore has read them. It passes over deletions, of which sync has yet to hear. */
export const RESTORE_CURSOR_SCOPE = 'metadata-restore'
/** How far somebody has come who fetches nothing but columns that an earlier program did not know. */
export const NEW_COLUMNS_CURSOR_SCOPE = 'metadata-columns'
/** How far they had been pulled before the feed was begun anew, if nothing was missing here. */
const EARLIER_CURSOR_SCOPE = 'metadata-before'

/** How far a feed of the backend has been read; null before its first page. */
export function getSyncCursor(connection: Connection, scope: string): string | null {
  const cursor = connection
    .prepare('SELECT cursor_value FROM sync_cursors WHERE scope = ?')
    .pluck()
    .get(scope)
  return (cursor as string | undefined) ?? null
}

export function upsertSyncCursor(
  connection: Connection,
  scope: string,
  cursorValue: string,
  env: Env = systemEnv,
): void {
  connection
    .prepare(
      `INSERT INTO sync_cursors (scope, cursor_value, updated_at) VALUES (?, ?, ?)
       ON CONFLICT (scope) DO UPDATE SET cursor_value = excluded.cursor_value, updated_at = excluded.updated_at`,
    )
    .run(scope, cursorValue, env.now())
}

export function forgetSyncCursor(connection: Connection, scope: string): void {
  connection.prepare('DELETE FROM sync_cursors WHERE scope = ?').run(scope)
}

/** Up to where this computer has seen what others have written. */
export function readSeenCursor(connection: Connection): string {
  const cursors = [METADATA_CURSOR_SCOPE, EARLIER_CURSOR_SCOPE].map((scope) =>
    BigInt(getSyncCursor(connection, scope) ?? '0'),
  )
  return String(cursors.reduce((one, other) => (one > other ? one : other)))
}

/**
 * Lets the next pull begin at the start: rows that were passed over before are wanted now. Whoever knows that no novel lacks any
 * says so; otherwise what was seen of the feed no longer counts as seen.
 */
export function readFeedAnew(connection: Connection, { lacksNothing = false } = {}): void {
  const seen = readSeenCursor(connection)
  connection
    .prepare('DELETE FROM sync_cursors WHERE scope IN (?, ?, ?)')
    .run(METADATA_CURSOR_SCOPE, EARLIER_CURSOR_SCOPE, RESTORE_CURSOR_SCOPE)
  if (lacksNothing) upsertSyncCursor(connection, EARLIER_CURSOR_SCOPE, seen)
  notePullProgress(connection, true)
}

/** Whether the feed has more than was read. */
export function notePullProgress(connection: Connection, needsMore: boolean): void {
  statement(
    connection,
    'INSERT OR REPLACE INTO sync_pull_progress (cursor_scope, needs_more) VALUES (?, ?)',
  ).run(METADATA_CURSOR_SCOPE, Number(needsMore))
}
