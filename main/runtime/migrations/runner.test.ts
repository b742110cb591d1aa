/*
 * Runs the migration runner and the schema guard against in-memory databases. A test starts from a
 * database stopped at some version, or from a complete or blank one, changes it by hand, and then
 * compares the recorded versions and the stored schema with what they were. The databases are
 * separate copies, so damage done in one test does not reach the next.
 */
import Database from 'better-sqlite3'
import { describe, expect, it } from 'vitest'
import { databaseAt } from './database-at.ts'
import {
  assertCanonicalLocalSchema,
  createEmptyAccountDatabase,
  LocalDataSchemaIncompatibleError,
  MIGRATIONS,
  MigrationStepError,
  runMigrations,
  SCHEMA_VERSION,
  tableHasColumn,
} from './index.ts'

const recordedAfter = (connection: Database.Database, version: number) =>
  connection
    .prepare('SELECT version FROM schema_migrations WHERE version > ? ORDER BY version')
    .pluck()
    .all(version)

/**
 * Includes the SQL text, so a changed column shows up as well as an added or dropped table.
 */
const schemaOf = (connection: Database.Database) =>
  connection.prepare('SELECT name, sql FROM sqlite_master ORDER BY name').all()

describe('runMigrations', () => {
  it('leaves the database as it was when an entry in the middle fails', () => {
    const connection = databaseAt(150)
    const before = schemaOf(connection)
    // Replaces the script in a copy and leaves the shared catalogue intact for the retry below.
    // Entries 151 and 152 come before the failing one, so the rollback has their work to undo.
    const broken = MIGRATIONS.map((entry) =>
      entry.version === 153 ? { ...entry, sql: 'DROP TABLE nothing' } : entry,
    )

    // Each toThrow calls the function again, so the second one also starts from a rolled-back
    // database.
    const failure = expect(() => runMigrations(connection, broken))
    failure.toThrow(MigrationStepError)
    failure.toThrow(expect.objectContaining({ version: 153 }))
    expect(schemaOf(connection)).toEqual(before)
    expect(recordedAfter(connection, 150)).toEqual([])
    expect(connection.inTransaction).toBe(false)
    expect(connection.pragma('foreign_keys', { simple: true })).toBe(1)

    runMigrations(connection)
    // 186 - 150 = 36, which counts on one entry for each version from 151 to 186.
    expect(recordedAfter(connection, 150)).toHaveLength(SCHEMA_VERSION - 150)
  })

  it('leaves nothing in a file that turns out to be none of ours', () => {
    const connection = new Database(':memory:')
    connection.exec('CREATE TABLE user_settings (key TEXT)')
    const before = schemaOf(connection)
    expect(() => runMigrations(connection)).toThrow(expect.objectContaining({ version: 1 }))
    // The runner creates schema_migrations inside its transaction, so that table must be gone
    // again too.
    expect(schemaOf(connection)).toEqual(before)
  })

  it('refuses a result with a dangling reference', () => {
    const connection = databaseAt(160)
    // better-sqlite3 enforces foreign keys by default and would reject the dangling row below.
    connection.pragma('foreign_keys = OFF')
    connection.exec(`INSERT INTO project_instructions (project_id, updated_at) VALUES ('gone', 1)`)
    // The check runs only if a pending entry asks for foreign keys off, so this relies on such an
    // entry above 160. The error arises after the entries have run and is not wrapped in
    // MigrationStepError.
    expect(() => runMigrations(connection)).toThrow('Migration foreign key validation failed.')
    expect(recordedAfter(connection, 160)).toEqual([])
  })

  it('runs a version that is missing among later ones, and only that', () => {
    const connection = createEmptyAccountDatabase()
    connection.exec(`
      DROP TABLE pitch_briefs;
      DELETE FROM schema_migrations WHERE version = 97;
      INSERT INTO schema_migrations (version, name, applied_at) VALUES (900, 'from_the_future', 1);
    `)
    runMigrations(connection)
    expect(tableHasColumn(connection, 'pitch_briefs', 'sections_json')).toBe(true)
    // The 186 known versions, with 97 recorded again, plus the unknown 900 make 187.
    expect(recordedAfter(connection, 0)).toHaveLength(SCHEMA_VERSION + 1)
  })

  it('gives chapters their document column back when nothing is pending', () => {
    const connection = createEmptyAccountDatabase()
    // The wrong user_version shows that the runner writes it even when no entry is pending.
    connection.exec('ALTER TABLE chapters DROP COLUMN yjs_state; PRAGMA user_version = 3')
    runMigrations(connection)
    expect(tableHasColumn(connection, 'chapters', 'yjs_state')).toBe(true)
    expect(connection.pragma('user_version', { simple: true })).toBe(SCHEMA_VERSION)
  })

  // Each change is made by hand one version early; running its entry again would fail or undo it.
  it.each([
    [29, 'ALTER TABLE project_open_state ADD COLUMN ai_assistant_workspace_json TEXT'],
    [36, 'ALTER TABLE asset_character_details ADD COLUMN version INTEGER NOT NULL DEFAULT 1'],
    [46, 'DROP INDEX idx_chapters_project_status; ALTER TABLE chapters DROP COLUMN status'],
    [52, 'ALTER TABLE ai_assistant_sessions ADD COLUMN parent_session_id TEXT'],
    [80, 'ALTER TABLE ai_providers ADD COLUMN credential_origin TEXT'],
    [
      81,
      `DROP TABLE ai_assistant_subagents; CREATE TABLE ai_assistant_subagents (id, status CHECK (status = 'interrupted'))`,
    ],
  ])('records version %i without running it where its change is already there', (version, change) => {
    // For version 29 this is a database at 28, so the filtered catalogue below leaves just entry
    // 29 pending.
    const connection = databaseAt(version - 1)
    connection.exec(change)
    const before = schemaOf(connection)
    runMigrations(
      connection,
      MIGRATIONS.filter((entry) => entry.version <= version),
    )
    expect(recordedAfter(connection, version - 1)).toEqual([version])
    // An unchanged schema together with the new record shows that the entry was skipped rather
    // than run.
    expect(schemaOf(connection)).toEqual(before)
  })
})

it('refuses sessions without title columns', () => {
  const connection = createEmptyAccountDatabase()
  expect(() => assertCanonicalLocalSchema(connection)).not.toThrow()
  connection.exec('ALTER TABLE ai_assistant_sessions DROP COLUMN title_generation_completed_at')
  expect(() => assertCanonicalLocalSchema(connection)).toThrow(LocalDataSchemaIncompatibleError)
  // A database without the sessions table has nothing to check and passes.
  expect(() => assertCanonicalLocalSchema(new Database(':memory:'))).not.toThrow()
})
