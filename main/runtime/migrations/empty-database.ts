import Database from 'better-sqlite3'
import { runMigrations } from './runner.ts'

let prepared: Buffer | undefined

/**
 * A new in-memory account database at the current schema. The first call of a process migrates one; every
 * call then opens its own copy of it, which costs a small part of a migration.
 */
export function createEmptyAccountDatabase(): Database.Database {
  prepared ??= prepareEmptyDatabase()
  return new Database(prepared)
}

function prepareEmptyDatabase(): Buffer {
  const connection = new Database(':memory:')
  try {
    connection.pragma('auto_vacuum = INCREMENTAL')
    runMigrations(connection)
    return connection.serialize()
  } finally {
    connection.close()
  }
}
