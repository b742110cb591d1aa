import { parsedRecord } from '../../../shared/json.ts'
import { type Connection, readSetting, SETTING_KEYS, statement, writeSetting } from '../../runtime/index.ts'
import type { CloudRow } from '../cloud/row-calls.ts'
import {
  type EntityPayload,
  type EntityTable,
  findNewestOperation,
  forgetSyncCursor,
  getSyncCursor,
  keyConditionOf,
  keyValuesOf,
  METADATA_ENTITY_REGISTRY,
  NEW_COLUMNS_CURSOR_SCOPE,
  readKnownCopy,
  recordEntityConfirmation,
  recordEntityUpdate,
  snapshotEntityPayload,
  upsertSyncCursor,
} from '../outbox/index.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import { GROUP_ROWS, PULL_PAGE_ROWS } from './limits.ts'
import type { RowSync } from './parts.ts'
import { keepForRecovery } from './recovery.ts'
import { wordsDigest } from './words.ts'

// An earlier program took rows in without the columns that came since, and counts their versions as read. Sent from here, such a
// row would empty those columns everywhere. So they are fetched first, by a walk of their own through the whole feed.

type Columns = Partial<Record<EntityTable, readonly string[]>>

const TODAY: Columns = Object.fromEntries(
  Object.values(METADATA_ENTITY_REGISTRY).map(({ table, columns }) => [table, columns]),
)

/** By their tables, the columns that no row here was taken in with. A new table has none: its rows come whole. */
function listNewColumns(connection: Connection): Columns {
  const known = readSetting(connection, SETTING_KEYS.syncedColumns) as Columns | undefined
  return Object.fromEntries(
    Object.entries(TODAY).flatMap(([table, columns]) => {
      const before = known?.[table as EntityTable] ?? columns
      const added = columns.filter((column) => !before.includes(column))
      return added.length > 0 ? [[table, added]] : []
    }),
  )
}

export const owesNewColumns = (connection: Connection): boolean =>
  Object.keys(listNewColumns(connection)).length > 0

/** Answers whether all rows have them. Until then none may be sent. */
export async function fetchNewColumns(sync: RowSync, budget: SyncWorkBudget): Promise<boolean> {
  const { db, session, fence, deviceId, env } = sync
  const added = db.read(listNewColumns)
  if (Object.keys(added).length === 0) return true
  let hasMore = db.read(hasTakenRowsIn)
  while (hasMore && budget.canStart()) {
    const cursor = db.read((connection) => getSyncCursor(connection, NEW_COLUMNS_CURSOR_SCOPE)) ?? ''
    const page = await fence.call((carried) => session.rows.pull(deviceId, cursor, PULL_PAGE_ROWS, carried))
    const rows = page.rows.filter(({ entityType, deleted }) => !deleted && entityType in added)
    for (let at = 0; at < rows.length; at += GROUP_ROWS) {
      await budget.yield()
      await db.writeTransaction((connection) => {
        session.assertCurrent()
        for (const row of rows.slice(at, at + GROUP_ROWS)) takeColumns(connection, row, added, sync)
      }, 'streamed')
    }
    await db.writeTransaction((connection) => {
      session.assertCurrent()
      upsertSyncCursor(connection, NEW_COLUMNS_CURSOR_SCOPE, page.cursor, env)
    }, 'streamed')
    budget.account(page.rows.length)
    hasMore = page.hasMore
  }
  if (hasMore) return false
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    writeSetting(connection, SETTING_KEYS.syncedColumns, TODAY, env)
    forgetSyncCursor(connection, NEW_COLUMNS_CURSOR_SCOPE)
  })
  return true
}

const hasTakenRowsIn = (connection: Connection): boolean =>
  statement(connection, 'SELECT 1 FROM sync_entity_evidence WHERE confirmed_version > 0 LIMIT 1').get() !==
  undefined

function takeColumns(
  connection: Connection,
  row: CloudRow,
  added: Columns,
  { session, fence, news, env }: RowSync,
): void {
  const { localId, version } = row
  const table = row.entityType as EntityTable
  const payload = parsedRecord(row.payloadJson)
  const changed = added[table]!.filter((column) =>
    takeColumn(connection, { table, localId, column }, payload),
  )
  const mine = snapshotEntityPayload(connection, table, localId)
  if (!mine) return
  const owner = session.userId
  // Its author has written there since the update.
  const isWritten = added[table]!.some((column) => mine[column] !== payload[column] && payload[column])
  if (isWritten) keepForRecovery(connection, { owner, table, localId, payload }, env)
  if (changed.length === 0) return
  news.note({ entityType: table, payload })
  if (version === readKnownCopy(connection, owner, table, localId).confirmedVersion) {
    const known = { ...row, entityType: table, words: wordsDigest(table, payload) }
    recordEntityConfirmation(connection, owner, known, fence.carry().syncGeneration)
  }
  // What is queued was written down without them.
  const queued = findNewestOperation(connection, table, localId)
  if (queued && queued !== 'delete') recordEntityUpdate(connection, table, localId, env)
}

/** Answers whether it did: what has been written there since stays, and what the table refuses can't be had. */
function takeColumn(
  connection: Connection,
  { table, localId, column }: { table: EntityTable; localId: string; column: string },
  payload: EntityPayload,
): boolean {
  const value = typeof payload[column] === 'boolean' ? Number(payload[column]) : payload[column]
  if (typeof value !== 'string' && typeof value !== 'number') return false
  const findDefault = 'SELECT dflt_value FROM pragma_table_info(?) WHERE name = ?'
  const untouched = (statement(connection, findDefault).pluck().get(table, column) as string | null) ?? 'NULL'
  const take = `UPDATE OR IGNORE ${table} SET ${column} = ? WHERE ${keyConditionOf(table)} AND ${column} IS ${untouched}`
  return statement(connection, take).run(value, ...keyValuesOf(table, localId)).changes > 0
}
