import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'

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
