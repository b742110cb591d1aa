import { type Connection, type Env, statement } from '../runtime/index.ts'
import {
  type EntityTable,
  keyConditionOf,
  keyValuesOf,
  METADATA_ENTITY_REGISTRY,
  recordEntityCreate,
  recordEntityRestore,
  recordEntityUpdate,
} from '../sync/outbox/index.ts'

// How the stores of the story world write a row that has a copy in the cloud.

export type Values = Record<string, string | number | null>

/**
 * Makes the row, changes it, or brings it back when it was deleted. `identity` says what the row is about and is
 * written once, `values` are written every time.
 */
export function saveRow(
  connection: Connection,
  table: EntityTable,
  entityId: string,
  { identity = {}, values }: { identity?: Values; values: Values },
  env: Env,
): void {
  const now = env.now()
  const key = keyValuesOf(table, entityId)
  const stored = statement(
    connection,
    `SELECT deleted_at AS deletedAt FROM ${table} WHERE ${keyConditionOf(table)}`,
  ).get(...key) as { deletedAt: number | null } | undefined
  if (!stored) {
    const { pkColumns } = METADATA_ENTITY_REGISTRY[table]
    const keyed = Object.fromEntries(pkColumns.map((column, index) => [column, key[index]]))
    const row = { ...keyed, ...identity, ...values, created_at: now, updated_at: now }
    const columns = Object.keys(row)
    const holders = columns.map((column) => `@${column}`).join(', ')
    statement(connection, `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${holders})`).run(row)
    recordEntityCreate(connection, table, entityId, env)
    return
  }
  writeValues(connection, table, key, { ...values, deleted_at: null, updated_at: now })
  const recordChange = stored.deletedAt === null ? recordEntityUpdate : recordEntityRestore
  recordChange(connection, table, entityId, env)
}

/** Changes a live row where it stands. */
export function reviseRow(
  connection: Connection,
  table: EntityTable,
  entityId: string,
  values: Values,
  env: Env,
): void {
  writeValues(connection, table, keyValuesOf(table, entityId), { ...values, updated_at: env.now() })
  recordEntityUpdate(connection, table, entityId, env)
}

function writeValues(
  connection: Connection,
  table: EntityTable,
  key: readonly string[],
  values: Values,
): void {
  const changes = Object.keys(values).map((column) => `${column} = ?`)
  const sql = `UPDATE ${table} SET ${changes.join(', ')} WHERE ${keyConditionOf(table)}`
  statement(connection, sql).run(...Object.values(values), ...key)
}
