import type { Database } from 'better-sqlite3'

/** One entry of the catalogue. Once recorded in a database it never runs there again, so it never changes. */
export interface Migration {
  version: number
  /** Recorded beside the version. */
  name: string
  /** A script of one or more statements. */
  sql: string
  /** A data step that needs code; it runs after `sql`, in the same transaction. */
  run?: (connection: Database) => void
  /** The entry rebuilds a table that others refer to; dropping the old one must not cascade into them. */
  requiresForeignKeysOff?: boolean
}

export function tableHasColumn(connection: Database, table: string, column: string): boolean {
  const found = connection.prepare('SELECT 1 FROM pragma_table_info(?) WHERE name = ?').get(table, column)
  return found !== undefined
}

export function tableExists(connection: Database, table: string): boolean {
  const found = connection.prepare(`SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?`).get(table)
  return found !== undefined
}
