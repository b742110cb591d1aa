import { type Connection, statement } from '../../runtime/index.ts'
import { type EntityTable, METADATA_ENTITY_REGISTRY } from '../outbox/index.ts'
import { BACKFILL_ROWS } from './limits.ts'

/** How far somebody has come who looks at all rows of all tables, some at a time. */
export interface TablePlace {
  tableIndex: number
  /** The keys of the last row that was looked at, as JSON; empty at a table's start. */
  afterKey: string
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

/** Behind these rows, which are the next ones; without any the table is over. */
export function placeBehind({ tableIndex }: TablePlace, rows: readonly Record<string, string>[]): TablePlace {
  const last = rows.at(-1)
  return last
    ? { tableIndex, afterKey: JSON.stringify(Object.values(last)) }
    : { tableIndex: tableIndex + 1, afterKey: '' }
}
