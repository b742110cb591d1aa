import { type Connection, type Env, noteChange, statement } from '../../runtime/index.ts'
import { computeSyncContentHash, type EntityPayload, type EntityTable } from '../outbox/index.ts'

interface LostRow {
  owner: string
  table: EntityTable
  localId: string
  payload: EntityPayload
  /** The author has decided against it; otherwise it was replaced unseen. */
  reason?: 'conflict-deleted'
  /** By which the same one is known, where its synced columns don't say it. */
  hash?: string
}

/** Keeps a row that lost against another one, for its author to look at. The same one is kept once. */
export function keepForRecovery(
  connection: Connection,
  { owner, table, localId, payload, reason, hash }: LostRow,
  env: Env,
): void {
  statement(
    connection,
    `INSERT OR IGNORE INTO sync_recovery_entries (
       id, owner_user_id, entity_type, source_id, reason, payload_json, snapshot_hash, created_at
     ) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    env.uuid(),
    owner,
    table,
    localId,
    reason ?? 'recover-edited',
    JSON.stringify(
      table === 'chapters' ? { ...payload, plain_text: readProse(connection, localId) } : payload,
    ),
    hash ?? computeSyncContentHash(table, payload),
    env.now(),
  )
  noteChange(connection, null, 'conflicts')
}

/** The text of a chapter does not travel with its row, but its author looks for it there. */
const readProse = (connection: Connection, chapterId: string) =>
  statement(connection, 'SELECT plain_text FROM chapters WHERE id = ?').pluck().get(chapterId)
