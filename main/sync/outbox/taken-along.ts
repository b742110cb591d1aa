import { type Connection, type Env, statement } from '../../runtime/index.ts'
import {
  entityIdOf,
  type EntityTable,
  keyConditionOf,
  keyValuesOf,
  METADATA_ENTITY_REGISTRY,
  SYNC_ENTITY_TABLES,
} from './entity-registry.ts'
import { recordEntityRestore, recordEntityUpdate } from './recorders.ts'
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

/**
 * Takes back what was deleted together with a row: it hangs on that one, and bears the same time. Only a restore goes over a
 * deletion of which the cloud has heard. Over a mere update one that was made elsewhere still holds; without either a row stays
 * deleted. Answers what lives again, parents first.
 */
export function reviveTakenAlong(
  connection: Connection,
  deleted: { table: EntityTable; id: string; deletedAt: number },
  operationFor: (gone: TakenAlong) => 'restore' | 'update' | undefined,
  env: Env,
): TakenAlong[] {
  const { deletedAt } = deleted
  return (QUERIES[deleted.table] ?? []).flatMap(({ table, sql }) => {
    const rows = statement(connection, sql).all({ id: deleted.id, deletedAt }) as EntityPayload[]
    return rows.flatMap((row) => {
      const gone = { table, id: entityIdOf(table, row), row }
      const operation = operationFor(gone)
      if (!operation) return []
      statement(connection, `UPDATE ${table} SET deleted_at = NULL WHERE ${keyConditionOf(table)}`).run(
        ...keyValuesOf(table, gone.id),
      )
      const record = operation === 'restore' ? recordEntityRestore : recordEntityUpdate
      record(connection, table, gone.id, env)
      return [gone, ...reviveTakenAlong(connection, { ...gone, deletedAt }, operationFor, env)]
    })
  })
}
