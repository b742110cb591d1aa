import { type Connection, type Env, statement } from '../../runtime/index.ts'
import {
  entityIdOf,
  type EntityTable,
  keyConditionOf,
  keyValuesOf,
  METADATA_ENTITY_REGISTRY,
  SYNC_ENTITY_TABLES,
} from './entity-registry.ts'
import { recordEntityRestore, recordEntityUpdate, recordRaisedVersion } from './recorders.ts'
import type { EntityPayload } from './snapshot.ts'

/** By which columns rows hang on another one, and are deleted with it. */
const HANGING = {
  projects: ['project_id'],
  assets: ['asset_id', 'source_asset_id', 'target_asset_id', 'character_asset_id'],
  plotlines: ['plotline_id'],
  user_skill_contents: ['skill_id'],
} satisfies Partial<Record<EntityTable, readonly string[]>>

/** What else belongs to a novel: assets may be its own without naming it. */
const OWN_ASSETS =
  "id IN (SELECT asset_id FROM project_assets WHERE project_id = @id AND link_type = 'owned')"

/** Each deletion of these keeps a copy of its own, from which they come back. */
const KEPT_APART: readonly EntityTable[] = ['chapters', 'outline_nodes']

const QUERIES = Object.fromEntries(
  Object.entries(HANGING).map(([holder, names]) => [
    holder,
    SYNC_ENTITY_TABLES.filter((table) => !KEPT_APART.includes(table)).flatMap((table) => {
      const { columns } = METADATA_ENTITY_REGISTRY[table]
      const conditions = names.filter((name) => columns.includes(name)).map((name) => `${name} = @id`)
      if (holder === 'projects' && table === 'assets') conditions.push(OWN_ASSETS)
      if (conditions.length === 0) return []
      const sql = `SELECT * FROM ${table} WHERE (${conditions.join(' OR ')}) AND deleted_at = @deletedAt`
      return [{ table, sql }]
    }),
  ]),
) as Partial<Record<EntityTable, { table: EntityTable; sql: string }[]>>

export interface TakenAlong {
  table: EntityTable
  id: string
  row: EntityPayload
}

interface Deleted {
  table: EntityTable
  id: string
  deletedAt: number
}

/** What hangs on a deleted row and bears the same time. */
const listTakenAlong = (connection: Connection, { table: holder, ...deleted }: Deleted): TakenAlong[] =>
  (QUERIES[holder] ?? []).flatMap(({ table, sql }) => {
    const rows = statement(connection, sql).all(deleted) as EntityPayload[]
    return rows.map((row) => ({ table, id: entityIdOf(table, row), row }))
  })

/**
 * Takes back what was deleted together with a row. Only a restore goes over a deletion of which the cloud has heard. Over a mere
 * update one that was made elsewhere still holds; without either a row stays deleted. Answers what lives again, parents first.
 */
export function reviveTakenAlong(
  connection: Connection,
  deleted: Deleted,
  operationFor: (gone: TakenAlong) => 'restore' | 'update' | undefined,
  env: Env,
): TakenAlong[] {
  return listTakenAlong(connection, deleted).flatMap((gone) => {
    const operation = operationFor(gone)
    if (!operation) return []
    const { table, id } = gone
    statement(connection, `UPDATE ${table} SET deleted_at = NULL WHERE ${keyConditionOf(table)}`).run(
      ...keyValuesOf(table, id),
    )
    const record = operation === 'restore' ? recordEntityRestore : recordEntityUpdate
    record(connection, table, id, env)
    return [
      gone,
      ...reviveTakenAlong(connection, { ...gone, deletedAt: deleted.deletedAt }, operationFor, env),
    ]
  })
}

/**
 * Somebody else has deleted the row, too, and their time holds from now on. What went along here gets that time, or nobody would
 * know any more that it belongs to it.
 */
export function followDeletion(connection: Connection, deleted: Deleted, newTime: number, env: Env): void {
  for (const { table, id } of listTakenAlong(connection, deleted)) {
    statement(
      connection,
      `UPDATE ${table} SET deleted_at = ?, version = version + 1 WHERE ${keyConditionOf(table)}`,
    ).run(newTime, ...keyValuesOf(table, id))
    recordRaisedVersion(connection, table, id, 'delete', env)
    followDeletion(connection, { table, id, deletedAt: deleted.deletedAt }, newTime, env)
  }
}
