/*
 * Reads and writes the details that only some asset types have, each such type in a table of its
 * own. The keys of a type's empty detail decide which columns are selected and which may be
 * changed, so both directions follow one list. Events differ: reading fills their gaps with empty
 * values, and saving always carries their importance.
 */
import {
  type AssetImportance,
  type AssetType,
  type AssetTypedDetail,
  type AssetTypedDetailPatch,
  columnOfDetail,
  EMPTY_EVENT,
  createEmptyTypedDetail,
  type EventDetail,
} from '../../../shared/story/index.ts'
import { type Connection, type Env, statement } from '../../runtime/index.ts'
import type { EntityTable } from '../../sync/outbox/index.ts'
import { optionalText } from '../given-text.ts'
import { saveRow } from '../synced-row.ts'

/**
 * A type without a table here must have no fields in its empty detail either, or `getTypedDetail`
 * would build a query without a table.
 */
const TABLES: Partial<Record<AssetType, EntityTable>> = {
  character: 'asset_character_details',
  faction: 'asset_faction_details',
  event: 'asset_event_details',
  location: 'asset_location_details',
  item: 'asset_item_details',
  rule: 'asset_rule_details',
}

export const DETAIL_TABLES: readonly EntityTable[] = Object.values(TABLES)

type Fields = Record<string, string | number | null>

const fieldsOf = (type: AssetType): string[] => Object.keys(createEmptyTypedDetail(type).detail ?? {})

/**
 * Columns carry their table's name, so the list also works in joins, and are renamed to the field
 * names, so a row already has the shape of a detail.
 */
const selected = (type: AssetType): string =>
  fieldsOf(type)
    .map((field) => `${TABLES[type]}.${columnOfDetail(field)} AS ${field}`)
    .join(', ')

export const EVENT_FIELDS = selected('event')

export function getTypedDetail(connection: Connection, assetId: string, type: AssetType): AssetTypedDetail {
  // Without fields the select list would be empty, which is not valid SQL.
  const row = fieldsOf(type).length
    ? statement(
        connection,
        `SELECT ${selected(type)} FROM ${TABLES[type]} WHERE asset_id = ? AND deleted_at IS NULL`,
      ).get(assetId)
    : undefined
  if (type === 'event') return { type, detail: toEventDetail(row ?? {}) }
  return { type, detail: row ?? null } as AssetTypedDetail
}

/** From a row with the columns of `EVENT_FIELDS`, or without any of them. */
export function toEventDetail(row: { [F in keyof EventDetail]?: EventDetail[F] | null }): EventDetail {
  const fields = Object.entries(EMPTY_EVENT)
  return Object.fromEntries(
    fields.map(([field, nothing]) => [field, row[field as keyof EventDetail] ?? nothing]),
  ) as unknown as EventDetail
}

/**
 * An absent field keeps what is stored, null clears it. An event always has its row, with the weight of the asset:
 * what tells a chapter of earlier events reads it there.
 */
export function saveTypedDetail(
  connection: Connection,
  asset: { id: string; type: AssetType; importance: AssetImportance },
  patch: AssetTypedDetailPatch | undefined,
  env: Env,
): void {
  if (patch && patch.type !== asset.type) {
    throw new Error(`Details of the type "${patch.type}" do not fit the type "${asset.type}".`)
  }
  const table = TABLES[asset.type]
  if (!table) return
  const values = patch ? changedColumns(patch) : {}
  // Keeps `values` from being empty, so an event is saved even without a patch.
  if (asset.type === 'event') values.importance = asset.importance
  if (Object.keys(values).length > 0) saveRow(connection, table, asset.id, { values }, env)
}

function changedColumns({ type, detail }: AssetTypedDetailPatch): Fields {
  if (detail === undefined) return {}
  const given = detail as Partial<Fields> | null
  const changed: Fields = {}
  for (const field of fieldsOf(type)) {
    // A null detail clears every field of the type, while an undefined field is skipped.
    const value = given === null ? null : given[field]
    if (value === undefined) continue
    changed[columnOfDetail(field)] = typeof value === 'string' ? optionalText(value) : value
  }
  // The one column that cannot be empty.
  if (changed.summary === null) changed.summary = ''
  return changed
}
