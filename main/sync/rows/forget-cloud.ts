import { type Connection, SETTING_KEYS } from '../../runtime/index.ts'
import {
  forgetKnownCopies,
  forgetKnownCursors,
  forgetSyncCursor,
  NEW_COLUMNS_CURSOR_SCOPE,
  readFeedAnew,
} from '../outbox/index.ts'

/** The cloud has begun another dataset: everything here is new to it, and what was queued stays queued. */
export function forgetCloudRows(connection: Connection, owner: string): void {
  forgetKnownCopies(connection, owner)
  forgetKnownCursors(connection, owner)
  forgetSyncCursor(connection, NEW_COLUMNS_CURSOR_SCOPE)
  readFeedAnew(connection)
  connection.exec(`
    DELETE FROM sync_remote_inbox;
    UPDATE sync_operations SET next_attempt_at = 0, attempt_count = 0 WHERE next_attempt_at > 0;
  `)
  connection.prepare('DELETE FROM user_settings WHERE key = ?').run(SETTING_KEYS.isSyncPrepared)
  // What a clean-up has taken from the last one says nothing about this one.
  for (const table of ['sync_backfill_state', 'metadata_reconciliation_runs', 'metadata_reconciliation_rows'])
    connection.prepare(`DELETE FROM ${table} WHERE owner_user_id = ?`).run(owner)
}
