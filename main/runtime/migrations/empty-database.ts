import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { SCHEMA_VERSION } from './catalogue.ts'
import { runMigrations } from './runner.ts'

let prepared: Buffer | undefined

/**
 * A new in-memory account database at the current schema. A built program brings one along; run from its
 * source, the first call of a process migrates one. Every call then opens its own copy, which costs a small
 * part of a migration.
 */
export function createEmptyAccountDatabase(): Database.Database {
  prepared ??= readPreparedDatabase() ?? prepareEmptyDatabase()
  return new Database(prepared)
}

function readPreparedDatabase(): Buffer | undefined {
  let file: Buffer
  try {
    file = readFileSync(join(import.meta.dirname, 'empty-account.sqlite'))
  } catch {
    return undefined
  }
  const connection = new Database(file)
  try {
    return connection.pragma('user_version', { simple: true }) === SCHEMA_VERSION ? file : undefined
  } finally {
    connection.close()
  }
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
