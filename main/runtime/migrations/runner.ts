import type { Database } from 'better-sqlite3'
import { MIGRATIONS, SCHEMA_VERSION } from './catalogue.ts'
import { type Migration, tableExists, tableHasColumn } from './migration.ts'
import { shouldSkipMigration } from './skip-probes.ts'

/** One entry of the catalogue failed; the database is as it was before the run. */
export class MigrationStepError extends Error {
  readonly version: number

  constructor({ version, name }: Migration, cause: unknown) {
    const reason = cause instanceof Error ? cause.message : String(cause)
    super(`Migration ${version} (${name}) failed: ${reason}`, { cause })
    this.name = 'MigrationStepError'
    this.version = version
  }
}

/**
 * Brings a database to the current schema: every entry that it has not recorded, in catalogue order, in one
 * transaction. Afterwards the database holds the effect of all of them or, when this throws, of none.
 */
export function runMigrations(connection: Database, migrations: readonly Migration[] = MIGRATIONS): void {
  const recorded = recordedVersions(connection)
  const withoutForeignKeys = migrations.some(
    (migration) => migration.requiresForeignKeysOff && !recorded.has(migration.version),
  )
  // The switch does nothing inside a transaction, so it is made before one begins.
  if (withoutForeignKeys) connection.pragma('foreign_keys = OFF')
  try {
    connection.exec(`
      BEGIN IMMEDIATE;
      CREATE TABLE IF NOT EXISTS schema_migrations (
        version INTEGER PRIMARY KEY,
        name TEXT NOT NULL,
        applied_at INTEGER NOT NULL
      );
    `)
    applyPending(connection, migrations)
    ensureChapterYjsStateColumn(connection)
    if (
      withoutForeignKeys &&
      connection.prepare('SELECT 1 FROM pragma_foreign_key_check').get() !== undefined
    ) {
      throw new Error('Migration foreign key validation failed.')
    }
    connection.pragma(`user_version = ${SCHEMA_VERSION}`)
    connection.exec('COMMIT')
  } catch (error) {
    if (connection.inTransaction) connection.exec('ROLLBACK')
    throw error
  } finally {
    if (withoutForeignKeys) connection.pragma('foreign_keys = ON')
  }
}

function recordedVersions(connection: Database): Set<unknown> {
  try {
    return new Set(connection.prepare('SELECT version FROM schema_migrations').pluck().all())
  } catch {
    // A new file has no record yet; an unreadable one fails again, and with a version to name, at the first entry.
    return new Set()
  }
}

function applyPending(connection: Database, migrations: readonly Migration[]): void {
  for (const migration of migrations) {
    try {
      // Asked again for each entry: another process may have migrated the file while this one waited for it.
      const isRecorded = connection.prepare('SELECT 1 FROM schema_migrations WHERE version = ?')
      if (isRecorded.get(migration.version) !== undefined) continue
      if (!shouldSkipMigration(connection, migration)) {
        connection.exec(migration.sql)
        migration.run?.(connection)
      }
      connection
        .prepare('INSERT INTO schema_migrations (version, name, applied_at) VALUES (?, ?, ?)')
        .run(migration.version, migration.name, Date.now())
    } catch (error) {
      throw new MigrationStepError(migration, error)
    }
  }
}

/** A chapter without this column could not be opened at all, so it is looked for on every start. */
export function ensureChapterYjsStateColumn(connection: Database): void {
  if (tableExists(connection, 'chapters') && !tableHasColumn(connection, 'chapters', 'yjs_state')) {
    connection.exec('ALTER TABLE chapters ADD COLUMN yjs_state BLOB')
  }
}
