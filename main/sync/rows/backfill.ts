import { type Connection, statement } from '../../runtime/index.ts'
import {
  type EntityTable,
  entityIdOf,
  METADATA_ENTITY_REGISTRY,
  readKnownCopy,
  snapshotEntityPayload,
  SYNC_ENTITY_TABLES,
} from '../outbox/index.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import { BACKFILL_MS, BACKFILL_ROWS } from './limits.ts'
import type { RowSync } from './parts.ts'
import { queueWholeRow } from './queue-row.ts'

interface BackfillProgress {
  tableIndex: number
  /** The keys of the last row that was looked at, as JSON; empty at a table's start. */
  afterKey: string
  complete: 0 | 1
}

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
  let { tableIndex, afterKey } = readProgress(connection, owner)
  let scanned = 0
  while (tableIndex < SYNC_ENTITY_TABLES.length && scanned < BACKFILL_ROWS && env.monotonic() < end) {
    const table = SYNC_ENTITY_TABLES[tableIndex]!
    const rows = listRowsAfter(connection, table, afterKey)
    for (const row of rows) {
      if (scanned >= BACKFILL_ROWS || env.monotonic() > end) break
      scanned += 1
      queueUnlessKnown(connection, table, entityIdOf(table, row), sync)
      afterKey = JSON.stringify(Object.values(row))
    }
    if (rows.length > 0) continue
    tableIndex += 1
    afterKey = ''
  }
  connection
    .prepare(
      `INSERT OR REPLACE INTO sync_backfill_state (owner_user_id, run_kind, table_index, after_key, complete)
       VALUES (?, 'initial', ?, ?, ?)`,
    )
    .run(owner, tableIndex, afterKey, Number(tableIndex === SYNC_ENTITY_TABLES.length))
  return scanned
}

/** The keys of some rows of a table, in their order. */
export function listRowsAfter(
  connection: Connection,
  table: EntityTable,
  afterKey: string,
): Record<string, string>[] {
  const { pkColumns } = METADATA_ENTITY_REGISTRY[table]
  const keys = pkColumns.join(', ')
  const after = afterKey ? `WHERE (${keys}) > (${pkColumns.map(() => '?').join(', ')})` : ''
  return statement(
    connection,
    `SELECT ${keys} FROM ${table} ${after} ORDER BY ${keys} LIMIT ${BACKFILL_ROWS}`,
  ).all(...(afterKey ? (JSON.parse(afterKey) as string[]) : [])) as Record<string, string>[]
}

function queueUnlessKnown(
  connection: Connection,
  entityTable: EntityTable,
  entityId: string,
  { session, deviceId, env }: RowSync,
): void {
  const payload = snapshotEntityPayload(connection, entityTable, entityId)
  if (!payload) return
  const version = payload.version as number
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
