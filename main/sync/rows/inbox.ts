import { parsedJson } from '../../../shared/json.ts'
import { type Connection, type Env, statement } from '../../runtime/index.ts'
import type { CloudRow } from '../cloud/row-calls.ts'
import type { EntityTable } from '../outbox/index.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import { LAYERS } from './layers.ts'
import { APPLY_BYTES, APPLY_MS, APPLY_ROWS, GROUP_ROWS, ROW_MAX_BYTES } from './limits.ts'
import type { PulledNews } from './news.ts'
import { type Receiver, takeInRow } from './take-in.ts'
import { type RemoteRow, UnusableRowError } from './write-row.ts'

/** Rows of any other table wait for a program that knows what to do with them. */
const APPLICABLE = JSON.stringify(Object.keys(LAYERS))
const LAYER = `CASE entity_type ${Object.entries(LAYERS)
  .map(([table, layer]) => `WHEN '${table}' THEN ${layer}`)
  .join(' ')} END`
const layerOf = ({ entityType }: ArrivedRow) => LAYERS[entityType as EntityTable]

type ArrivedRow = Omit<CloudRow, 'updatedByDeviceId'>

/**
 * Takes in the first of some pulled rows, as many as one short write can, and answers the others. One that can't be taken in
 * yet, since its parent is still to come, waits in the inbox.
 */
export function takeInSome(
  connection: Connection,
  rows: readonly CloudRow[],
  receiver: Receiver,
  news: PulledNews,
): CloudRow[] {
  const known = rows.filter((row) => layerOf(row) !== undefined)
  for (const row of rows) if (layerOf(row) === undefined) keepInInbox(connection, row, receiver.env)
  const { failures, done } = takeInGroups(connection, known, receiver, news)
  for (const { row, error } of failures) keepInInbox(connection, row, receiver.env, error)
  return known.slice(done)
}

function keepInInbox(connection: Connection, row: CloudRow, env: Env, error?: unknown): void {
  statement(
    connection,
    `INSERT OR IGNORE INTO sync_remote_inbox (
       entity_type, local_id, payload_json, version, deleted, permanently_deleted, updated_by_device_id,
       content_hash, received_at, apply_state, attempts, last_error
     ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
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
    stateAfter(error),
    Number(error !== undefined),
    error === undefined ? null : messageOf(error),
  )
}

const stateAfter = (error: unknown) => (error instanceof UnusableRowError ? 'dead' : 'pending')
const messageOf = (error: unknown) => (error instanceof Error ? error.message : 'unknown')

interface InboxRow extends Omit<ArrivedRow, 'deleted' | 'permanentlyDeleted'> {
  id: number
  deleted: 0 | 1
  permanentlyDeleted: 0 | 1
}

/**
 * Takes in some of the rows that wait, each by itself, and answers how many went well. One whose parent is still to come
 * waits behind all others. Of those that were tried equally often parents go first, so that one round takes in all that can go.
 */
export function applyPendingInboxBatch(
  connection: Connection,
  receiver: Receiver,
  news: PulledNews,
  budget: SyncWorkBudget,
): number {
  const waiting = statement(
    connection,
    `SELECT id, entity_type AS entityType, local_id AS localId, payload_json AS payloadJson, version, deleted,
       permanently_deleted AS permanentlyDeleted, content_hash AS contentHash
     FROM sync_remote_inbox
     WHERE id IN (
       SELECT id FROM sync_remote_inbox
       WHERE apply_state = 'pending' AND entity_type IN (SELECT value FROM json_each(?))
       ORDER BY attempts, ${LAYER}, id LIMIT ${APPLY_ROWS}
     ) ORDER BY id`,
  ).all(APPLICABLE) as InboxRow[]
  const rows = inOrder(
    waiting.map((row) => ({
      ...row,
      deleted: row.deleted === 1,
      permanentlyDeleted: row.permanentlyDeleted === 1,
    })),
  )
  const { failures, done, bytes } = takeInGroups(connection, rows, receiver, news)
  const failed = new Set(failures.map(({ row }) => row))
  const applied = rows.slice(0, done).filter((row) => !failed.has(row))
  statement(connection, 'DELETE FROM sync_remote_inbox WHERE id IN (SELECT value FROM json_each(?))').run(
    JSON.stringify(applied.map(({ id }) => id)),
  )
  for (const { row, error } of failures)
    statement(
      connection,
      'UPDATE sync_remote_inbox SET apply_state = ?, attempts = attempts + 1, last_error = ? WHERE id = ?',
    ).run(stateAfter(error), messageOf(error), row.id)
  budget.account(applied.length, bytes)
  return applied.length
}

/** Parents first. */
export const inOrder = <Row extends ArrivedRow>(rows: readonly Row[]): Row[] =>
  rows.toSorted((one, other) => (layerOf(one) ?? 0) - (layerOf(other) ?? 0))

interface Failure<Row> {
  row: Row
  error: unknown
}

/** Goes on for as long as nobody who types has to wait, and answers how far it has come. */
function takeInGroups<Row extends ArrivedRow>(
  connection: Connection,
  rows: readonly Row[],
  receiver: Receiver,
  news: PulledNews,
): { failures: Failure<Row>[]; done: number; bytes: number } {
  const end = receiver.env.monotonic() + APPLY_MS
  const failures: Failure<Row>[] = []
  let done = 0
  let bytes = 0
  while (done < rows.length && bytes <= APPLY_BYTES && (done === 0 || receiver.env.monotonic() <= end)) {
    const group = rows.slice(done, done + GROUP_ROWS)
    for (const { payloadJson } of group) bytes += payloadJson.length
    failures.push(...takeInGroup(connection, group, receiver, news))
    done += group.length
  }
  return { failures, done, bytes }
}

/** A savepoint for each row would take longer than the rows, so that only those have one that lie beside a row that fails. */
function takeInGroup<Row extends ArrivedRow>(
  connection: Connection,
  rows: readonly Row[],
  receiver: Receiver,
  news: PulledNews,
): Failure<Row>[] {
  statement(connection, 'SAVEPOINT inbox_rows').run()
  try {
    const changed = rows.flatMap((row) => takeInArrived(connection, row, receiver) ?? [])
    statement(connection, 'RELEASE inbox_rows').run()
    for (const row of changed) news.note(row)
    return []
  } catch (error) {
    statement(connection, 'ROLLBACK TO inbox_rows').run()
    statement(connection, 'RELEASE inbox_rows').run()
    const [only] = rows
    if (only && rows.length === 1) return [{ row: only, error }]
    const middle = rows.length >> 1
    return [rows.slice(0, middle), rows.slice(middle)].flatMap((half) =>
      takeInGroup(connection, half, receiver, news),
    )
  }
}

/** Answers the row where it has changed something. */
function takeInArrived(connection: Connection, row: ArrivedRow, receiver: Receiver): RemoteRow | undefined {
  if (Buffer.byteLength(row.payloadJson) > ROW_MAX_BYTES)
    throw new UnusableRowError('The row is longer than any that is sent from here.')
  const payload = parsedJson(row.payloadJson)
  if (typeof payload !== 'object' || payload === null) throw new UnusableRowError('The row is no object.')
  const theirs = {
    ...row,
    entityType: row.entityType as EntityTable,
    payload: payload as Record<string, unknown>,
  }
  return takeInRow(connection, theirs, receiver) ? theirs : undefined
}

/** What has come since may be what the waiting rows lacked: each of them is tried again. */
export function tryWaitingRowsAgain(connection: Connection): void {
  statement(
    connection,
    "UPDATE sync_remote_inbox SET attempts = 0 WHERE apply_state = 'pending' AND attempts > 0",
  ).run()
}

/** The author asked to try again, perhaps with a newer program. */
export function tryUnusableRowsAgain(connection: Connection): void {
  connection.exec("UPDATE sync_remote_inbox SET apply_state = 'pending', attempts = 0")
}

/** What was pulled and could not be taken in: what its parent keeps waiting, and what can be no row here. */
export const countWaitingRows = (connection: Connection): { pending: number; dead: number; novels: number } =>
  statement(
    connection,
    `SELECT count(*) FILTER (WHERE apply_state = 'pending') AS pending,
       count(*) FILTER (WHERE apply_state = 'dead') AS dead,
       count(*) FILTER (WHERE entity_type = 'projects') AS novels
     FROM sync_remote_inbox`,
  ).get() as { pending: number; dead: number; novels: number }

/** Whether some rows are still to be tried; any other waits for what has not come. */
export function hasFreshInboxRows(connection: Connection): boolean {
  const find = `SELECT 1 FROM sync_remote_inbox
    WHERE apply_state = 'pending' AND attempts = 0 AND entity_type IN (SELECT value FROM json_each(?)) LIMIT 1`
  return statement(connection, find).get(APPLICABLE) !== undefined
}
