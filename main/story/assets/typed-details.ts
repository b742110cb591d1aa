import type {
  AssetImportance,
  AssetType,
  AssetTypedDetail,
  AssetTypedDetailPatch,
  EventDetail,
} from '../../../shared/story/index.ts'
import { type Connection, type Env, statement } from '../../runtime/index.ts'
import type { EntityTable } from '../../sync/outbox/index.ts'
import { optionalText } from '../given-text.ts'
import { saveRow } from '../synced-row.ts'

interface DetailTable {
  table: EntityTable
  /** Each field with its column. */
  columns: Record<string, string>
}

/** Factions have a table without a column of their own, and custom assets have none. */
const DETAILS = {
  character: { table: 'asset_character_details', columns: { taboos: 'taboos' } },
  location: { table: 'asset_location_details', columns: { travelNotes: 'travel_notes' } },
  item: { table: 'asset_item_details', columns: { limitations: 'limitations' } },
  rule: { table: 'asset_rule_details', columns: { exceptions: 'exceptions' } },
  event: {
    table: 'asset_event_details',
    columns: {
      occurredAtText: 'occurred_at_text',
      occurredAtSort: 'occurred_at_sort',
      eraId: 'era_id',
      summary: 'summary',
      canonicalDetail: 'canonical_detail',
      sourceChapterId: 'source_chapter_id',
    },
  },
} satisfies Partial<Record<AssetType, DetailTable>>

const detailsOf = (type: AssetType): DetailTable | undefined =>
  (DETAILS as Partial<Record<AssetType, DetailTable>>)[type]

export const DETAIL_TABLES = [
  'asset_character_details',
  'asset_faction_details',
  'asset_event_details',
  'asset_location_details',
  'asset_item_details',
  'asset_rule_details',
] as const satisfies EntityTable[]

type Fields = Record<string, string | number | null>

export function getTypedDetail(connection: Connection, assetId: string, type: AssetType): AssetTypedDetail {
  const stored = readFields(connection, assetId, detailsOf(type))
  const detail = type === 'event' ? toEventDetail(stored) : stored
  return { type, detail } as AssetTypedDetail
}

/** From a row with the columns of `EVENT_FIELDS`; an event without such a row has an empty detail. */
export const toEventDetail = (
  row: { [F in keyof EventDetail]?: EventDetail[F] | null } | null,
): EventDetail => ({
  occurredAtText: row?.occurredAtText ?? '',
  occurredAtSort: row?.occurredAtSort ?? null,
  eraId: row?.eraId ?? null,
  summary: row?.summary ?? '',
  canonicalDetail: row?.canonicalDetail ?? null,
  sourceChapterId: row?.sourceChapterId ?? null,
})

function readFields(connection: Connection, assetId: string, details?: DetailTable): Fields | null {
  if (!details) return null
  const row = statement(
    connection,
    `SELECT ${detailFields(details)} FROM ${details.table} WHERE asset_id = ? AND deleted_at IS NULL`,
  ).get(assetId) as Fields | undefined
  return row ?? null
}

const detailFields = ({ table, columns }: DetailTable): string =>
  Object.entries(columns)
    .map(([field, column]) => `${table}.${column} AS ${field}`)
    .join(', ')

export const EVENT_FIELDS = detailFields(DETAILS.event)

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
  const details = detailsOf(asset.type)
  if (!details) return
  const values = patch ? changedColumns(details, patch.detail) : {}
  if (asset.type === 'event') values.importance = asset.importance
  if (Object.keys(values).length > 0) saveRow(connection, details.table, asset.id, { values }, env)
}

function changedColumns({ columns }: DetailTable, detail: AssetTypedDetailPatch['detail']): Fields {
  if (detail === undefined) return {}
  const given = detail as Partial<Fields> | null
  const changed: Fields = {}
  for (const [field, column] of Object.entries(columns)) {
    const value = given === null ? null : given[field]
    if (value === undefined) continue
    changed[column] = typeof value === 'string' ? optionalText(value) : value
  }
  // The one column that cannot be empty.
  if (changed.summary === null) changed.summary = ''
  return changed
}
