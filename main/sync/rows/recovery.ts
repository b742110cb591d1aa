import { captureChapterRecovery } from '../../novel/index.ts'
import { type Connection, type Env, noteChange, statement } from '../../runtime/index.ts'
import {
  computeSyncContentHash,
  type EntityPayload,
  type EntityTable,
  snapshotEntityPayload,
} from '../outbox/index.ts'
import { hasSameWords } from './words.ts'

interface LostRow {
  owner: string
  table: EntityTable
  localId: string
  payload: EntityPayload
  /** The author has decided against it, or nobody knows what the cloud had of it; otherwise it was replaced unseen. */
  reason?: 'conflict-deleted' | 'recover-ambiguous' | 'recover-edited'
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

/** The same for a row that is about to go: a chapter becomes a deleted chapter, unless its text has never come. */
export function keepLostRow(connection: Connection, lost: LostRow, env: Env): void {
  const isInTrash =
    lost.table === 'chapters' && captureChapterRecovery(connection, lost.localId, 'remote-delete', env)
  if (!isInTrash) keepForRecovery(connection, lost, env)
}

/** Both sides of a conflict were kept. The one that the row says now was not replaced after all. */
export function forgetStandingWords(connection: Connection, table: EntityTable, localId: string): void {
  const row = snapshotEntityPayload(connection, table, localId)
  if (row?.deleted_at === null) forgetKeptWords(connection, table, localId, row)
}

/** Nobody misses what was kept of a row with these words. */
export function forgetKeptWords(
  connection: Connection,
  table: EntityTable,
  localId: string,
  row: EntityPayload,
): void {
  const entries = statement(
    connection,
    'SELECT id, payload_json AS payload FROM sync_recovery_entries WHERE entity_type = ? AND source_id = ?',
  ).all(table, localId) as { id: string; payload: string }[]
  for (const { id, payload } of entries) {
    const kept = JSON.parse(payload) as EntityPayload
    // Where its author wanted to go on stands in no row.
    if (kept.writing_resume_note === undefined && hasSameWords(table, kept, row))
      statement(connection, 'DELETE FROM sync_recovery_entries WHERE id = ?').run(id)
  }
}

/** The text of a chapter does not travel with its row, but its author looks for it there. */
const readProse = (connection: Connection, chapterId: string) =>
  statement(connection, 'SELECT plain_text FROM chapters WHERE id = ?').pluck().get(chapterId)
