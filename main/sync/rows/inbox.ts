import { parsedJson } from '../../../shared/json.ts'
import { type Connection, type Env, statement } from '../../runtime/index.ts'
import type { CloudRow } from '../cloud/row-calls.ts'
import type { EntityTable } from '../outbox/index.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import { LAYERS } from './layers.ts'
import { APPLY_BYTES, APPLY_MS, APPLY_ROWS, GROUP_ROWS } from './limits.ts'
import type { PulledNews } from './news.ts'
import { type Receiver, takeInRow, UnusableRowError } from './take-in.ts'

/** Rows of any other table wait for a program that knows what to do with them. */
const APPLICABLE = JSON.stringify(Object.keys(LAYERS))

/** Keeps a pulled page until its rows are taken in. */
export function landPage(connection: Connection, rows: readonly CloudRow[], env: Env): void {
  for (const row of rows) {
    statement(
      connection,
      `INSERT OR IGNORE INTO sync_remote_inbox (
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
  for (let from = 0; from < inOrder.length; from += GROUP_ROWS) {
    if (receiver.env.monotonic() > end || bytes > APPLY_BYTES) break
    const group = inOrder.slice(from, from + GROUP_ROWS)
    for (const { payloadJson } of group) bytes += payloadJson.length
    applied += applyGroup(connection, group, receiver, news)
  }
  budget.account(applied, bytes)
  return applied
}

/** A savepoint for each row would take longer than the rows, so that only those have one that lie beside a row that fails. */
function applyGroup(
  connection: Connection,
  rows: readonly InboxRow[],
  receiver: Receiver,
  news: PulledNews,
): number {
  statement(connection, 'SAVEPOINT inbox_rows').run()
  try {
    for (const row of rows) applyInboxRow(connection, row, receiver, news)
    const ids = JSON.stringify(rows.map(({ id }) => id))
    statement(connection, 'DELETE FROM sync_remote_inbox WHERE id IN (SELECT value FROM json_each(?))').run(
      ids,
    )
    statement(connection, 'RELEASE inbox_rows').run()
    return rows.length
  } catch (error) {
    statement(connection, 'ROLLBACK TO inbox_rows').run()
    statement(connection, 'RELEASE inbox_rows').run()
    const [only] = rows
    if (only && rows.length === 1) {
      noteFailure(connection, only, error)
      return 0
    }
    const middle = rows.length >> 1
    return [rows.slice(0, middle), rows.slice(middle)]
      .map((half) => applyGroup(connection, half, receiver, news))
      .reduce((sum, count) => sum + count)
  }
}

function applyInboxRow(connection: Connection, row: InboxRow, receiver: Receiver, news: PulledNews): void {
  const payload = parsedJson(row.payloadJson)
  if (typeof payload !== 'object' || payload === null) throw new UnusableRowError('The row is no object.')
  const theirs = {
    ...row,
    payload: payload as Record<string, unknown>,
    deleted: row.deleted === 1,
    permanentlyDeleted: row.permanentlyDeleted === 1,
  }
  if (takeInRow(connection, theirs, receiver)) news.note(theirs)
}

function noteFailure(connection: Connection, { id }: InboxRow, error: unknown): void {
  statement(
    connection,
    'UPDATE sync_remote_inbox SET apply_state = ?, attempts = attempts + 1, last_error = ? WHERE id = ?',
  ).run(
    error instanceof UnusableRowError ? 'dead' : 'pending',
    error instanceof Error ? error.message : 'unknown',
    id,
  )
}

/** Whether some rows have not been tried yet; any other waits for what has not come. */
export function hasFreshInboxRows(connection: Connection): boolean {
  const find = `SELECT 1 FROM sync_remote_inbox
    WHERE apply_state = 'pending' AND attempts = 0 AND entity_type IN (SELECT value FROM json_each(?)) LIMIT 1`
  return statement(connection, find).get(APPLICABLE) !== undefined
}
