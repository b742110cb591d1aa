/*
 * Walks through the synced tables once for each owner and queues the rows that are neither queued
 * nor confirmed at their present version. The place reached is stored in sync_backfill_state, so
 * the walk survives a restart. backfillRows repeats short pages while its budget lasts, and each
 * page reads the stored place, goes on from there and writes the new one.
 */
import { type Connection, statement } from '../../runtime/index.ts'
import { type EntityTable, entityIdOf, readKnownCopy, SYNC_ENTITY_TABLES } from '../outbox/index.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import { BACKFILL_MS, BACKFILL_ROWS } from './limits.ts'
import type { RowSync } from './parts.ts'
import { queueWholeRow, readRowToSend } from './queue-row.ts'
import { listRowsAfter, placeBehind, type TablePlace } from './table-walk.ts'

interface BackfillProgress extends TablePlace {
  complete: 0 | 1
}

/**
 * Stands in for an owner without a stored row, who therefore still owes the whole walk.
 */
const AT_THE_START: BackfillProgress = { tableIndex: 0, afterKey: '', complete: 0 }

function readProgress(connection: Connection, owner: string): BackfillProgress {
  const progress = statement(
    connection,
    `SELECT table_index AS tableIndex, after_key AS afterKey, complete FROM sync_backfill_state
     WHERE owner_user_id = ? AND run_kind = 'initial'`,
  ).get(owner) as BackfillProgress | undefined
  return progress ?? AT_THE_START
}

export function owesBackfill(connection: Connection, owner: string): boolean {
  return readProgress(connection, owner).complete === 0
}

/**
 * Queues whatever the cloud's dataset has not heard of, deleted rows included: another computer may still have them. Goes
 * on in the next run where the budget ends this one.
 */
export async function backfillRows(sync: RowSync, budget: SyncWorkBudget): Promise<void> {
  const { db, session } = sync
  while (budget.canStart() && db.read((connection) => owesBackfill(connection, session.userId))) {
    const scanned = await db.writeTransaction((connection) => {
      // Checked inside the transaction, so that a session that has ended meanwhile queues nothing
      // and moves no place.
      session.assertCurrent()
      return backfillMetadataPage(connection, sync)
    }, 'streamed')
    budget.account(scanned)
    await budget.yield()
  }
}

/** One short write, so that nobody who types waits for it. Answers how many rows it has looked at. */
export function backfillMetadataPage(connection: Connection, sync: RowSync): number {
  const { session, env } = sync
  const owner = session.userId
  const end = env.monotonic() + BACKFILL_MS
  let place: TablePlace = readProgress(connection, owner)
  let scanned = 0
  while (place.tableIndex < SYNC_ENTITY_TABLES.length && scanned < BACKFILL_ROWS && env.monotonic() < end) {
    const table = SYNC_ENTITY_TABLES[place.tableIndex]!
    const rows = listRowsAfter(connection, table, place.afterKey)
    let looked = 0
    // The first row of a page is looked at even if the time ran out while the page was read. After
    // that either limit can stop it midway.
    while (looked < rows.length && scanned < BACKFILL_ROWS && (looked === 0 || env.monotonic() < end)) {
      queueUnlessKnown(connection, table, entityIdOf(table, rows[looked]!), sync)
      looked += 1
      scanned += 1
    }
    // Passes on only the rows looked at: if 3 of 10 were, the next page starts behind the third
    // and skips none.
    place = placeBehind(place, rows.slice(0, looked))
  }
  // Shares the caller's transaction with the queued rows, so the place never runs ahead of them.
  // The walk is complete once tableIndex equals the number of tables.
  connection
    .prepare(
      `INSERT OR REPLACE INTO sync_backfill_state (owner_user_id, run_kind, table_index, after_key, complete)
       VALUES (?, 'initial', ?, ?, ?)`,
    )
    .run(owner, place.tableIndex, place.afterKey, Number(place.tableIndex === SYNC_ENTITY_TABLES.length))
  return scanned
}

function queueUnlessKnown(
  connection: Connection,
  entityTable: EntityTable,
  entityId: string,
  { session, deviceId, env }: RowSync,
): void {
  const payload = readRowToSend(connection, entityTable, entityId)
  if (!payload) return
  const version = payload.version as number
  // An operation that leads to this version or a later one covers the row: with the row at version
  // 4, a queued 4 or 5 is enough, but a queued 3 is not.
  const isQueued = statement(
    connection,
    'SELECT 1 FROM sync_operations WHERE entity_table = ? AND entity_id = ? AND next_version >= ? LIMIT 1',
  ).get(entityTable, entityId, version)
  if (
    isQueued ||
    readKnownCopy(connection, session.userId, entityTable, entityId).confirmedVersion >= version
  )
    return
  queueWholeRow(connection, { entityTable, entityId, payload, deviceId }, env)
}
