import { type Connection, type Env, statement } from '../../runtime/index.ts'
import {
  entityIdOf,
  type EntityTable,
  keyConditionOf,
  keyValuesOf,
  recordEntityCreate,
  recordEntityUpdate,
  recordRaisedVersion,
  tombstoneEntity,
} from '../../sync/outbox/index.ts'
import { CHAPTER_LEDGER_TABLES, type StoredRow } from './owned-graph.ts'
import { freshEnvelope, type IdentityMap } from './remap.ts'

// A chapter comes back from the trash with new ids, and so do its events. What lived on meanwhile, or lies in the trash
// itself, still names the old ones.

/** What other chapters, and the author, say of a chapter, of its events, and of a volume; and who belongs to that. */
const REFERENCES: readonly (readonly [table: EntityTable, column: string])[] = [
  ['chapters', 'volume_id'],
  ['asset_mentions', 'chapter_id'],
  ['asset_mentions', 'asset_id'],
  ['agent_memories', 'source_chapter_id'],
  ['agent_memories', 'visible_from_chapter_id'],
  ['asset_event_details', 'source_chapter_id'],
  ['event_awareness_changes', 'event_asset_id'],
  ['asset_relation_changes', 'source_asset_id'],
  ['asset_relation_changes', 'target_asset_id'],
  ['asset_relation_changes', 'relation_ref'],
  ['asset_state_deltas', 'asset_id'],
  ['event_order_constraints', 'before_event_asset_id'],
  ['event_order_constraints', 'after_event_asset_id'],
  ['consistency_findings', 'chapter_id'],
  ['plotlines', 'expected_resolution_outline_node_id'],
  ['plotlines', 'reveal_not_before_outline_node_id'],
]

/** What only this device knows. */
const LOCAL_REFERENCES = {
  plotline_proposals: 'source_chapter_id',
  project_open_state: 'last_open_chapter_id',
  chapter_corrections: 'chapter_id',
  consistency_review_jobs: 'chapter_id',
  consistency_scans: 'chapter_id',
  chapter_beat_annotations: 'chapter_id',
}

/** Whose column is a list that names several. */
const LISTS = { plotline_effects: 'event_refs_json', consistency_findings: 'evidence_json' } as const

/** Lets them name what has come back. No row counts as changed by its author. */
export function relinkSurvivors(
  connection: Connection,
  projectId: string,
  renamed: IdentityMap,
  env: Env,
): void {
  for (const [from, to] of renamed) {
    for (const [table, column] of REFERENCES) {
      const rows = statement(
        connection,
        `UPDATE ${table} SET ${column} = ? WHERE ${column} = ? AND deleted_at IS NULL RETURNING *`,
      ).all(to, from) as StoredRow[]
      for (const row of rows) recordEntityUpdate(connection, table, entityIdOf(table, row), env)
    }
    for (const [table, column] of Object.entries(LOCAL_REFERENCES))
      statement(connection, `UPDATE ${table} SET ${column} = ? WHERE ${column} = ?`).run(to, from)
    // What its author has set right in a record is known by what that speaks of.
    statement(
      connection,
      'UPDATE chapter_corrections SET record_key = replace(record_key, @from, @to) WHERE instr(record_key, @from)',
    ).run({ from, to })
    statement(
      connection,
      'UPDATE notifications SET target_json = replace(target_json, @from, @to) WHERE instr(target_json, @from)',
    ).run({ from, to })
    for (const table of ['plotline_asset_links', 'project_assets'] as const)
      renameKeys(connection, table, from, to, env)
  }
  for (const table of ['plotline_effects', 'consistency_findings'] as const)
    relinkLists(connection, table, projectId, renamed, env)
}

/** The asset is part of the row's name: under another one it is a new row. */
function renameKeys(
  connection: Connection,
  table: 'plotline_asset_links' | 'project_assets',
  from: string,
  to: string,
  env: Env,
): void {
  const rows = statement(connection, `SELECT * FROM ${table} WHERE asset_id = ? AND deleted_at IS NULL`)
  for (const row of rows.all(from) as StoredRow[]) {
    tombstoneEntity(connection, table, entityIdOf(table, row), env)
    insertRow(connection, table, { ...row, asset_id: to, ...freshEnvelope(row) }, env)
  }
}

function relinkLists(
  connection: Connection,
  table: keyof typeof LISTS,
  projectId: string,
  renamed: IdentityMap,
  env: Env,
): void {
  const column = LISTS[table]
  const rows = statement(
    connection,
    `SELECT id, ${column} AS refs FROM ${table}
     WHERE project_id = ? AND deleted_at IS NULL AND ${column} IS NOT NULL`,
  ).all(projectId) as { id: string; refs: string }[]
  const write = `UPDATE ${table} SET ${column} = ? WHERE ${keyConditionOf(table)}`
  for (const { id, refs } of rows) {
    const current = withNewNames(refs, renamed)
    if (current === refs) continue
    statement(connection, write).run(current, ...keyValuesOf(table, id))
    recordEntityUpdate(connection, table, id, env)
  }
}

const TAKEN_BACK: readonly (readonly [table: EntityTable, column: string])[] = [
  ...CHAPTER_LEDGER_TABLES.map((table) => [table, 'source_chapter_id'] as const),
  ['asset_event_details', 'source_chapter_id'],
  ['event_awareness_changes', 'event_asset_id'],
  ['asset_relation_changes', 'source_asset_id'],
  ['asset_state_deltas', 'asset_id'],
]

/**
 * What the author had taken back of the chapter before it was deleted, at `capturedAt`, is still theirs: the next settlement asks
 * before it makes that again.
 */
export function relinkTakenBack(
  connection: Connection,
  renamed: IdentityMap,
  capturedAt: number,
  env: Env,
): void {
  for (const [table, column] of TAKEN_BACK) {
    const relink = statement(
      connection,
      `UPDATE ${table} SET ${column} = ?, version = version + 1 WHERE ${column} = ? AND deleted_at < ? RETURNING *`,
    )
    for (const [from, to] of renamed) {
      const rows = relink.all(to, from, capturedAt) as StoredRow[]
      // They stay deleted: as an update they would not go over their own deletion.
      for (const row of rows) recordRaisedVersion(connection, table, entityIdOf(table, row), 'delete', env)
    }
  }
}

/** Other chapters of the trash speak of what has come back: their own way back leads through it. */
export function relinkCopies(connection: Connection, projectId: string, renamed: IdentityMap): void {
  const waiting = 'project_id = ? AND restored_chapter_id IS NULL'
  const ids = connection.prepare(`SELECT id FROM chapter_recovery_packages WHERE ${waiting}`).pluck()
  const read = connection.prepare('SELECT package_json FROM chapter_recovery_packages WHERE id = ?').pluck()
  const write = connection.prepare('UPDATE chapter_recovery_packages SET package_json = ? WHERE id = ?')
  for (const id of ids.all(projectId)) {
    const kept = read.get(id) as string
    const current = withNewNames(kept, renamed)
    if (current !== kept) write.run(current, id)
  }
}

/** Ids are long enough to be nothing else, also in the middle of prose. */
const withNewNames = (json: string, renamed: IdentityMap): string =>
  json.replaceAll(/[\w-]{16,}/g, (word) => renamed.get(word) ?? word)

export function insertRow(connection: Connection, table: EntityTable, row: StoredRow, env: Env): void {
  const columns = Object.keys(row)
  connection
    .prepare(
      `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((name) => `@${name}`).join(', ')})`,
    )
    .run(row)
  recordEntityCreate(connection, table, entityIdOf(table, row), env)
}
