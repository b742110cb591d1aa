// `npm run migrate -- <file>`: the migrations of the program's own start, on any file, with a report.

import Database from 'better-sqlite3'
import { MIGRATIONS, SCHEMA_VERSION } from './catalogue.ts'
import { tableExists } from './migration.ts'
import { runMigrations } from './runner.ts'
import { assertCanonicalLocalSchema } from './schema-guard.ts'

const [file] = process.argv.slice(2)
if (file) {
  try {
    console.log(migrateFile(file))
  } catch (error) {
    console.error(`${file} was left as it was. ${error instanceof Error ? error.message : String(error)}`)
    // Sets the code without ending the process at once, so pending output can still be written.
    process.exitCode = 1
  }
} else {
  console.error('Name the database: npm run migrate -- <file>')
  process.exitCode = 1
}

function migrateFile(path: string): string {
  const connection = new Database(path)
  try {
    // Asked before the migrations create tables. better-sqlite3 creates a missing file, which then
    // counts as new too.
    const isNew = connection.prepare('SELECT 1 FROM sqlite_schema LIMIT 1').get() === undefined
    // Only an empty database can still choose how it gives back free pages.
    if (isNew) connection.pragma('auto_vacuum = INCREMENTAL')
    // Taken before the run, because afterwards the added entries could not be told from the old
    // ones.
    const before = recordedVersions(connection)
    const startedAt = performance.now()
    runMigrations(connection)
    assertCanonicalLocalSchema(connection)
    const milliseconds = Math.round(performance.now() - startedAt)

    // With catalogue versions 1 to 3 and a file that records 1 and 2, only 3 is listed. An entry
    // recorded without running, because its change was already there, is listed as well.
    const added = MIGRATIONS.filter(({ version }) => !before.has(version))
    if (!added.length) return `${path} is at version ${SCHEMA_VERSION} already.`
    const entries = added.map(({ version, name }) => `  ${version} ${name}`).join('\n')
    const done = isNew ? 'was created at' : 'was brought to'
    return `${entries}\n${path} ${done} version ${SCHEMA_VERSION}: ${added.length} entries in ${milliseconds} ms.`
  } finally {
    connection.close()
  }
}

/**
 * A file without the table gives an empty set, since preparing the query would throw there.
 */
function recordedVersions(connection: Database.Database): Set<unknown> {
  if (!tableExists(connection, 'schema_migrations')) return new Set()
  return new Set(connection.prepare('SELECT version FROM schema_migrations').pluck().all())
}
