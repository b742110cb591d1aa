import { parsedList } from '../../../shared/json.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import {
  type EntityTable,
  findNewestOperation,
  forgetKnownCopy,
  keyValuesOf,
  listLivingCopies,
  type LivingCopy,
  readFeedAnew,
  recordEntityConfirmation,
  snapshotEntityPayload,
  SYNC_ENTITY_TABLES,
} from '../outbox/index.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import { isCheckDue } from '../runs/daily-check.ts'
import { SyncRunError } from '../runs/failures.ts'
import { CHECKED_ROWS } from './limits.ts'
import type { RowSync } from './parts.ts'
import { queueWholeRow, readRowToSend } from './queue-row.ts'
import { keepLostRow } from './recovery.ts'
import { replaceRow } from './take-in.ts'

interface Place {
  tableIndex: number
  /** The id of the last row that was looked at; empty at a table's start. */
  afterKey: string
}

interface Position extends Place {
  completedAt: number
}

/** Once a day: whatever the cloud has lost of what it had goes there again. Goes on in the next run where the budget ends this one. */
export async function checkRows(sync: RowSync, budget: SyncWorkBudget): Promise<void> {
  const { db, session, env } = sync
  const { completedAt, ...begun } = db.read((connection) => readPosition(connection, session.userId))
  let place: Place = begun
  const isUnderWay = place.tableIndex > 0 || place.afterKey !== ''
  if (!isUnderWay && !isCheckDue(sync, 'metadata')) return
  while (place.tableIndex < SYNC_ENTITY_TABLES.length && budget.canStart()) {
    const { tableIndex, afterKey } = place
    const table = SYNC_ENTITY_TABLES[tableIndex]!
    const copies = db.read((connection) =>
      listLivingCopies(connection, session.userId, table, { afterId: afterKey, limit: CHECKED_ROWS }),
    )
    const last = copies.at(-1)
    place = last ? { tableIndex, afterKey: last.localId } : { tableIndex: tableIndex + 1, afterKey: '' }
    if (!last) continue
    await checkCopies(sync, table, copies)
    budget.account(copies.length)
    await budget.yield()
  }
  const isDone = place.tableIndex === SYNC_ENTITY_TABLES.length
  const position = isDone
    ? { tableIndex: 0, afterKey: '', completedAt: env.now() }
    : { ...place, completedAt }
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    writePosition(connection, session.userId, position)
  }, 'streamed')
}

async function checkCopies(sync: RowSync, table: EntityTable, copies: readonly LivingCopy[]): Promise<void> {
  const { db, session, fence } = sync
  const ids = copies.map(({ localId }) => localId)
  const { missing, held, isDisposing } = await fence.call(() => session.rows.inspect(table, ids))
  if (isDisposing) throw new SyncRunError('fence')
  const older = copies.flatMap(({ localId, version }) => {
    const found = held.get(localId)
    const isOlder = found && (found.isDeleted ? found.version <= version : found.version < version)
    return isOlder ? [{ table, localId, held: found }] : []
  })
  if (missing.length === 0 && older.length === 0) return
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    for (const localId of missing) sendAgain(connection, table, localId, sync)
    for (const row of older) meetOlder(connection, row, sync)
  }, 'streamed')
}

/** What was changed or deleted here meanwhile is on its way there in any case. */
function sendAgain(
  connection: Connection,
  entityTable: EntityTable,
  entityId: string,
  { session, deviceId, env }: RowSync,
): void {
  forgetKnownCopy(connection, session.userId, entityTable, entityId)
  const payload = readRowToSend(connection, entityTable, entityId)
  if (payload && !findNewestOperation(connection, entityTable, entityId))
    queueWholeRow(connection, { entityTable, entityId, payload, deviceId }, env)
}

interface HeldRow {
  table: EntityTable
  localId: string
  held: { version: number; isDeleted: boolean }
}

/**
 * Since the cloud lost the row, somebody who had an older version has sent or deleted that. A pull would take either for something
 * that has come before. What has not changed here since goes with its deletion; all else is met as a row that is unknown here.
 */
function meetOlder(
  connection: Connection,
  { table, localId, held: { version, isDeleted } }: HeldRow,
  { session, fence, news, env }: RowSync,
): void {
  const owner = session.userId
  forgetKnownCopy(connection, owner, table, localId)
  const mine = snapshotEntityPayload(connection, table, localId)
  if (!isDeleted || findNewestOperation(connection, table, localId) || mine?.deleted_at !== null) {
    readFeedAnew(connection)
    return
  }
  keepLostRow(connection, { owner, table, localId, payload: mine }, env)
  const row = { entityType: table, localId, payload: mine, version, contentHash: null, deleted: true }
  recordEntityConfirmation(connection, owner, row, fence.carry().syncGeneration)
  replaceRow(connection, { ...row, permanentlyDeleted: false }, mine, env)
  news.note(row)
}

function readPosition(connection: Connection, owner: string): Position {
  const position = statement(
    connection,
    `SELECT table_index AS tableIndex, after_key AS afterKey, last_completed_at AS completedAt
     FROM sync_replica_scan_state WHERE owner_user_id = ? AND channel = 'metadata'`,
  ).get(owner) as Position | undefined
  if (!position) return { tableIndex: 0, afterKey: '', completedAt: 0 }
  return { ...position, afterKey: parsedList(position.afterKey).join(':') }
}

function writePosition(
  connection: Connection,
  owner: string,
  { tableIndex, afterKey, completedAt }: Position,
): void {
  // The row's keys as JSON: so earlier versions read them, too.
  const keys = afterKey && JSON.stringify(keyValuesOf(SYNC_ENTITY_TABLES[tableIndex]!, afterKey))
  statement(
    connection,
    `INSERT OR REPLACE INTO sync_replica_scan_state (
       owner_user_id, channel, table_index, after_key, last_completed_at
     ) VALUES (?, 'metadata', ?, ?, ?)`,
  ).run(owner, tableIndex, keys, completedAt)
}
