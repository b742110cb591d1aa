import { parsedJson } from '../../../shared/json.ts'
import { type Connection, type Env, statement } from '../../runtime/index.ts'
import type { CloudRow } from '../cloud/row-calls.ts'
import type { EntityTable } from '../outbox/index.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import { LAYERS } from './layers.ts'
import { APPLY_BYTES, APPLY_MS, APPLY_ROWS } from './limits.ts'
import type { PulledNews } from './news.ts'
import { type Receiver, takeInRow, UnusableRowError } from './take-in.ts'

/** Rows of any other table wait for a program that knows what to do with them. */
const APPLICABLE = JSON.stringify(Object.keys(LAYERS))

/** Keeps a pulled page. Of each row only the newest version is worth applying. */
export function landPage(connection: Connection, rows: readonly CloudRow[], env: Env): void {
  for (const row of rows) {
    statement(
      connection,
      'DELETE FROM sync_remote_inbox WHERE entity_type = ? AND local_id = ? AND version <= ?',
    ).run(row.entityType, row.localId, row.version)
    statement(
      connection,
      `INSERT INTO sync_remote_inbox (
         entity_type, local_id, payload_json, version, deleted, permanently_deleted, updated_by_device_id,
         content_hash, received_at
       ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    ).run(
      row.entityType,
      row.localId,
      row.payloadJson,
      row.version,
      Number(row.deleted),
      Number(row.permanentlyDeleted),
      row.updatedByDeviceId,
      row.contentHash,
      env.now(),
    )
  }
}

interface InboxRow {
  id: number
  entityType: EntityTable
  localId: string
  payloadJson: string
  version: number
  deleted: 0 | 1
  permanentlyDeleted: 0 | 1
  contentHash: string | null
}

/**
 * Takes in some of the rows that wait, each by itself, and answers how many went well. One whose parent is still to come
 * waits behind all others.
 */
export function applyPendingInboxBatch(
  connection: Connection,
  receiver: Receiver,
  news: PulledNews,
  budget: SyncWorkBudget,
): number {
  const end = receiver.env.monotonic() + APPLY_MS
  const waiting = statement(
    connection,
    `SELECT id, entity_type AS entityType, local_id AS localId, payload_json AS payloadJson, version, deleted,
       permanently_deleted AS permanentlyDeleted, content_hash AS contentHash
     FROM sync_remote_inbox
     WHERE apply_state = 'pending' AND entity_type IN (SELECT value FROM json_each(?))
     ORDER BY attempts, id LIMIT ${APPLY_ROWS}`,
  ).all(APPLICABLE) as InboxRow[]
  const inOrder = waiting.toSorted((one, other) => LAYERS[one.entityType]! - LAYERS[other.entityType]!)
  let applied = 0
  let bytes = 0
  for (const row of inOrder) {
    if (receiver.env.monotonic() > end || bytes > APPLY_BYTES) break
    bytes += row.payloadJson.length
    applied += Number(applyInboxRow(connection, row, receiver, news))
  }
  budget.account(applied, bytes)
  return applied
}

function applyInboxRow(connection: Connection, row: InboxRow, receiver: Receiver, news: PulledNews): boolean {
  statement(connection, 'SAVEPOINT inbox_row').run()
  try {
    const payload = parsedJson(row.payloadJson)
    if (typeof payload !== 'object' || payload === null) throw new UnusableRowError('The row is no object.')
    const theirs = {
      ...row,
      payload: payload as Record<string, unknown>,
      deleted: row.deleted === 1,
      permanentlyDeleted: row.permanentlyDeleted === 1,
    }
    if (takeInRow(connection, theirs, receiver)) news.note(theirs)
    statement(connection, 'DELETE FROM sync_remote_inbox WHERE id = ?').run(row.id)
    statement(connection, 'RELEASE inbox_row').run()
    return true
  } catch (error) {
    statement(connection, 'ROLLBACK TO inbox_row').run()
    statement(connection, 'RELEASE inbox_row').run()
    const state = error instanceof UnusableRowError ? 'dead' : 'pending'
    statement(
      connection,
      'UPDATE sync_remote_inbox SET apply_state = ?, attempts = attempts + 1, last_error = ? WHERE id = ?',
    ).run(state, error instanceof Error ? error.message : 'unknown', row.id)
    return false
  }
}

/** Whether some rows have not been tried yet; any other waits for what has not come. */
export function hasFreshInboxRows(connection: Connection): boolean {
  const find = `SELECT 1 FROM sync_remote_inbox
    WHERE apply_state = 'pending' AND attempts = 0 AND entity_type IN (SELECT value FROM json_each(?)) LIMIT 1`
  return statement(connection, find).get(APPLICABLE) !== undefined
}
