import type { Database } from 'better-sqlite3'
import { type Migration, tableHasColumn } from './migration.ts'

/**
 * Some databases received a change before it had an entry of its own. An entry whose change is already there
 * is recorded without running.
 */
const SKIP_PROBES: Record<number, (connection: Database) => boolean> = {
  29: (connection) => tableHasColumn(connection, 'project_open_state', 'ai_assistant_workspace_json'),
  36: (connection) => tableHasColumn(connection, 'asset_character_details', 'version'),
  46: (connection) => !tableHasColumn(connection, 'chapters', 'status'),
  52: (connection) => tableHasColumn(connection, 'ai_assistant_sessions', 'parent_session_id'),
  80: (connection) => tableHasColumn(connection, 'ai_providers', 'credential_origin'),
  81: subagentStatusAllowsInterrupted,
}

export function shouldSkipMigration(connection: Database, migration: Pick<Migration, 'version'>): boolean {
  return SKIP_PROBES[migration.version]?.(connection) ?? false
}

function subagentStatusAllowsInterrupted(connection: Database): boolean {
  const definition = connection
    .prepare(`SELECT sql FROM sqlite_master WHERE type = 'table' AND name = 'ai_assistant_subagents'`)
    .pluck()
    .get()
  return typeof definition === 'string' && definition.includes(`'interrupted'`)
}
