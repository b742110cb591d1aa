// Databases as an older program left them, for the tests of the entries that came after it.

import Database from 'better-sqlite3'
import { MIGRATIONS } from './catalogue.ts'
import { runMigrations } from './runner.ts'

export type Rows = Record<string, Record<string, unknown>[]>

const prepared = new Map<number, Buffer>()

/** A new database that has seen every entry up to this version. */
export function databaseAt(version: number): Database.Database {
  let image = prepared.get(version)
  if (!image) {
    const connection = new Database(':memory:')
    migrateTo(connection, version)
    image = connection.serialize()
    prepared.set(version, image)
  }
  return new Database(image)
}

export function migrateTo(connection: Database.Database, version: number): void {
  runMigrations(
    connection,
    MIGRATIONS.filter((entry) => entry.version <= version),
  )
}

/** Fills tables in the given order. Times that a row leaves out are 1. */
export function insertRows(connection: Database.Database, rows: Rows): void {
  for (const [table, records] of Object.entries(rows)) {
    const times = connection
      .prepare<[string], string>(
        `SELECT name FROM pragma_table_info(?) WHERE name IN ('created_at', 'updated_at', 'started_at')`,
      )
      .pluck()
      .all(table)
    for (const record of records) {
      const row = { ...Object.fromEntries(times.map((column) => [column, 1])), ...record }
      const columns = Object.keys(row)
      connection
        .prepare(`INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`)
        .run(...Object.values(row))
    }
  }
}
