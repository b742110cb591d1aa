import { createHash } from 'node:crypto'
import { type Connection, statement } from '../../runtime/index.ts'
import { type EntityTable, keyConditionOf, keyValuesOf, METADATA_ENTITY_REGISTRY } from './entity-registry.ts'

export type EntityPayload = Readonly<Record<string, unknown>>

/** What says who wrote a row and when, not what it holds: two devices may make the same change. */
const HASH_EXCLUDED_COLUMNS = ['version', 'content_hash', 'updated_by_device_id', 'created_at', 'updated_at']

/** Plan fields that a chapter outside any volume does not send, so that a receiver keeps its own. */
const PLAN_COLUMNS = ['volume_id', 'outline_summary', 'estimated_word_count']

/** The row as it travels, tombstoned or not; null when there is none. */
export function snapshotEntityPayload(
  connection: Connection,
  table: EntityTable,
  entityId: string,
): EntityPayload | null {
  const { columns } = METADATA_ENTITY_REGISTRY[table]
  const select = `SELECT ${columns.join(', ')} FROM ${table} WHERE ${keyConditionOf(table)}`
  const row = statement(connection, select).get(...keyValuesOf(table, entityId)) as EntityPayload | undefined
  if (!row) return null
  if (table !== 'chapters' || row.volume_id !== '') return row
  return Object.fromEntries(Object.entries(row).filter(([column]) => !PLAN_COLUMNS.includes(column)))
}

const HASHED_COLUMNS = new Map(
  Object.entries(METADATA_ENTITY_REGISTRY).map(([table, { columns }]) => [
    table,
    columns.filter((column) => !HASH_EXCLUDED_COLUMNS.includes(column)),
  ]),
)

/** Equal on every device for equal content; SHA-256 in lowercase hexadecimal. */
export function computeSyncContentHash(table: EntityTable, payload: EntityPayload): string {
  const pairs = HASHED_COLUMNS.get(table)!.map((column) => [column, normalizeHashValue(payload[column])])
  return createHash('sha256').update(JSON.stringify(pairs)).digest('hex')
}

/** A flag may arrive as a boolean from a payload and as a number from the database. */
function normalizeHashValue(value: unknown): unknown {
  return typeof value === 'boolean' ? Number(value) : (value ?? null)
}
