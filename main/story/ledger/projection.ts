import { type Connection, statement } from '../../runtime/index.ts'

/** A table that keeps what holds at the end of the book, for reads that cannot fold the ledger each time. */
export interface Projection<Row extends object> {
  table: 'asset_state_current' | 'asset_relation_current'
  keyOf: (row: Row) => string
  /** Column by column, how a row is stored; `updated_at` is added. */
  columns: Record<string, (row: Row) => string | null>
  keyColumns: readonly string[]
}

/** Writes only what differs, so that a row's time says when it last changed. */
export function writeProjection<Row extends object>(
  connection: Connection,
  { table, keyOf, columns, keyColumns }: Projection<Row>,
  stored: readonly Row[],
  wanted: readonly Row[],
  now: number,
): void {
  const names = Object.keys(columns)
  const stale = new Map(stored.map((row) => [keyOf(row), row]))
  const write = statement(
    connection,
    `INSERT OR REPLACE INTO ${table} (${names.join(', ')}, updated_at)
     VALUES (${names.map((name) => `@${name}`).join(', ')}, @updated_at)`,
  )
  for (const row of wanted) {
    const before = stale.get(keyOf(row))
    stale.delete(keyOf(row))
    if (before && names.every((name) => columns[name]!(before) === columns[name]!(row))) continue
    write.run({ ...Object.fromEntries(names.map((name) => [name, columns[name]!(row)])), updated_at: now })
  }
  const remove = statement(
    connection,
    `DELETE FROM ${table} WHERE ${keyColumns.map((name) => `${name} = ?`).join(' AND ')}`,
  )
  for (const row of stale.values()) remove.run(...keyColumns.map((name) => columns[name]!(row)))
}
