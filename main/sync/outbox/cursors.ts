import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'

/** How far the account's rows have been pulled. */
export const METADATA_CURSOR_SCOPE = 'metadata'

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

/** Lets the next pull begin at the start: rows that were passed over before are wanted now. */
export function readFeedAnew(connection: Connection): void {
  connection.prepare('DELETE FROM sync_cursors WHERE scope = ?').run(METADATA_CURSOR_SCOPE)
  notePullProgress(connection, true)
}

/** Whether the feed has more than was read. */
export function notePullProgress(connection: Connection, needsMore: boolean): void {
  statement(
    connection,
    'INSERT OR REPLACE INTO sync_pull_progress (cursor_scope, needs_more) VALUES (?, ?)',
  ).run(METADATA_CURSOR_SCOPE, Number(needsMore))
}
