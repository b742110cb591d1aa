/*
 * Checks after a migration that the assistant sessions table has its title columns. It only reads
 * the schema and throws an error with a fixed code that names what is lacking.
 */
import type { Database } from 'better-sqlite3'
import { tableExists, tableHasColumn } from './migration.ts'

/** The database records every version and still lacks what the program needs; only a reset helps. */
export class LocalDataSchemaIncompatibleError extends Error {
  readonly code = 'LOCAL_DATA_SCHEMA_INCOMPATIBLE'

  constructor(missing: readonly string[]) {
    super(`ai_assistant_sessions lacks ${missing.join(', ')}`)
    this.name = 'LocalDataSchemaIncompatibleError'
  }
}

const REQUIRED_ASSISTANT_SESSION_TITLE_COLUMNS = [
  'title_provenance',
  'title_generation_attempts',
  'title_generation_claim_id',
  'title_generation_language',
  'title_generation_completed_at',
]

export function assertCanonicalLocalSchema(connection: Database): void {
  // A missing table is accepted; only one that exists without its columns is refused.
  if (!tableExists(connection, 'ai_assistant_sessions')) return
  // Collects all the absent columns first, so one error names them together.
  const missing = REQUIRED_ASSISTANT_SESSION_TITLE_COLUMNS.filter(
    (column) => !tableHasColumn(connection, 'ai_assistant_sessions', column),
  )
  if (missing.length) throw new LocalDataSchemaIncompatibleError(missing)
}
