import {
  ASSET_IMPORTANCES,
  ASSET_TYPES,
  type AssetImportance,
  type AssetScope,
  type AssetSummary,
  type AssetType,
  EVENT_INVOLVED_RELATION_TYPE,
  type ListAssetsInput,
  MAX_LISTED_SETTING_CHARS,
} from '../../../shared/story/index.ts'
import { cutText } from '../../../shared/text/index.ts'
import { comparableText } from '../../../shared/text/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { selectInProject } from '../membership.ts'
import { comparableName } from '../names.ts'
import { parseTags } from '../tags.ts'
import { collectAssetAliases } from './metadata.ts'

// Assets as lists show them. Their settings are cut: those of a long novel are tens of megabytes.

export interface AssetRow {
  id: string
  projectId: string | null
  type: string
  name: string
  tagsJson: string | null
  scope: AssetScope | null
  importance: number | null
  updatedAt: number
  coverImage: string | null
  coreSetting: string | null
}

export const ASSET_COLUMNS = `
  assets.id, assets.project_id AS projectId, assets.type, assets.name, assets.tags_json AS tagsJson,
  assets.scope, assets.importance, assets.updated_at AS updatedAt, assets.cover_image AS coverImage`

/** Counts code points, so it never holds less than a list shows. */
export const LISTED_SETTING = `substr(assets.core_setting, 1, ${MAX_LISTED_SETTING_CHARS}) AS coreSetting`

/** What an older version called otherwise counts as the author's own kind. */
export const assetTypeFromRow = (type: string): AssetType =>
  ASSET_TYPES.find((known) => known === type) ?? 'custom'

export const importanceFromRow = (importance: number | null): AssetImportance =>
  ASSET_IMPORTANCES.find((known) => known === importance) ?? 3

/** Those of one novel, or all. The query finds parts of names, other names, settings and tags. */
export const listAssets = (connection: Connection, input: ListAssetsInput = {}): AssetSummary[] =>
  toSummaries(connection, findAssets(connection, input), input.projectId)

/** What `listAssets` begins with; who needs no more than ids is spared the rest. */
export function findAssets(
  connection: Connection,
  { projectId, type, query = '' }: ListAssetsInput,
): AssetRow[] {
  const wanted = comparableName(query)
  const searched = 'assets.core_setting AS coreSetting, metadata_json AS metadataJson'
  const columns = `${ASSET_COLUMNS}, ${wanted ? searched : LISTED_SETTING}`
  const select = projectId
    ? selectInProject(columns)
    : `SELECT ${columns} FROM assets WHERE deleted_at IS NULL`
  const rows: AssetRow[] = []
  for (const row of statement(connection, `${select} ORDER BY updatedAt DESC, name`).iterate({
    projectId,
  }) as IterableIterator<AssetRow & { metadataJson?: string | null }>) {
    if (type && assetTypeFromRow(row.type) !== type) continue
    if (wanted && !speaksOf(row, wanted)) continue
    rows.push(row)
  }
  return rows
}

const speaksOf = (
  { name, coreSetting, tagsJson, metadataJson = null }: AssetRow & { metadataJson?: string | null },
  wanted: string,
): boolean =>
  [name, ...collectAssetAliases(metadataJson), coreSetting ?? '', ...parseTags(tagsJson)].some((text) =>
    comparableText(text).includes(wanted),
  )

/** In the given order; what is deleted is missing. */
export function readAssetSummaries(
  connection: Connection,
  assetIds: readonly string[],
  projectId?: string | null,
): AssetSummary[] {
  const find = statement(
    connection,
    `SELECT ${ASSET_COLUMNS}, ${LISTED_SETTING} FROM assets WHERE id = ? AND deleted_at IS NULL`,
  )
  const rows = assetIds.map((id) => find.get(id) as AssetRow | undefined).filter((row) => row !== undefined)
  return toSummaries(connection, rows, projectId)
}

/** Counts relations and mentions in one novel, or in all of them. */
export function toSummaries(
  connection: Connection,
  rows: readonly AssetRow[],
  projectId?: string | null,
): AssetSummary[] {
  const tiesOf = readTies(connection, rows, projectId || null)
  return rows.map((row) => toSummary(row, tiesOf(row.id)))
}

function toSummary(row: AssetRow, ties: Ties): AssetSummary {
  const { coverImage, coreSetting } = row
  return {
    id: row.id,
    projectId: row.projectId ?? '',
    type: assetTypeFromRow(row.type),
    name: row.name,
    tags: parseTags(row.tagsJson),
    scope: row.scope ?? 'project',
    importance: importanceFromRow(row.importance),
    updatedAt: row.updatedAt,
    ...ties,
    ...(coverImage !== null && { coverImage }),
    ...(coreSetting !== null && { coreSetting: cutText(coreSetting, MAX_LISTED_SETTING_CHARS) }),
  }
}

type Ties = Pick<AssetSummary, 'relationCount' | 'chapterMentionCount' | 'recentChapterTitle'>

const IDS = 'SELECT value FROM json_each(@ids)'

/** An event that went with its chapter leaves what others have recorded of it. Few are deleted, so it is quicker to know those. */
const isLive = (end: string): string => `${end} NOT IN (SELECT id FROM assets WHERE deleted_at IS NOT NULL)`

/** That somebody took part in an event counts for the event alone. */
const relationCounts = (within: string): string => `
  SELECT id, count(*) FROM (
    SELECT source_asset_id AS id FROM asset_relation_current
    WHERE source_asset_id IN (${IDS}) ${within} AND ${isLive('target_asset_id')}
    UNION ALL
    SELECT target_asset_id FROM asset_relation_current relations
    WHERE target_asset_id IN (${IDS}) ${within} AND ${isLive('source_asset_id')} AND (relation_type <> '${EVENT_INVOLVED_RELATION_TYPE}' OR EXISTS (
      SELECT 1 FROM assets WHERE id = relations.target_asset_id AND type = 'event'
    ))
  ) GROUP BY id`

/** Read once, from their index: asked for one by one, each chapter would be read past its whole text. */
export const liveChapters = (projects: string): string => `
  live AS MATERIALIZED (
    SELECT id, title, order_index, created_at FROM chapters WHERE project_id IN (${projects}) AND deleted_at IS NULL
  )`

/**
 * The cross join keeps SQLite from beginning with the chapters, and so with all mentions of the novel. Beside `max` it
 * answers the title of the row that holds the maximum.
 */
const mentionCounts = (within: string, projects: string): string => `
  WITH ${liveChapters(projects)}
  SELECT mentions.asset_id, count(*), live.title, max(mentions.created_at)
  FROM asset_mentions mentions CROSS JOIN live ON live.id = mentions.chapter_id
  WHERE mentions.asset_id IN (${IDS}) AND mentions.deleted_at IS NULL ${within}
  GROUP BY mentions.asset_id`

const MENTIONING_PROJECTS = `SELECT project_id FROM asset_mentions WHERE asset_id IN (${IDS})`

/** Which chapter tells of an event. Its name need not stand anywhere. */
const TELLING_CHAPTERS = `
  WITH ${liveChapters(`SELECT project_id FROM assets WHERE id IN (${IDS})`)}
  SELECT details.asset_id, 1, live.title
  FROM asset_event_details details CROSS JOIN live ON live.id = details.source_chapter_id
  WHERE details.asset_id IN (${IDS}) AND details.deleted_at IS NULL`

function readTies(
  connection: Connection,
  assets: readonly AssetRow[],
  projectId: string | null,
): (assetId: string) => Ties {
  const idsOf = (rows: readonly AssetRow[]) => JSON.stringify(rows.map(({ id }) => id))
  const events = assets.filter(({ type }) => type === 'event')
  const others = events.length > 0 ? assets.filter(({ type }) => type !== 'event') : assets
  const scope = { ids: idsOf(assets), projectId }
  const within = projectId ? 'AND project_id = @projectId' : ''
  const relations = statement(connection, relationCounts(within)).raw().all(scope) as [string, number][]
  const mentions = statement(
    connection,
    mentionCounts(within, projectId ? '@projectId' : MENTIONING_PROJECTS),
  )
    .raw()
    .all({ ...scope, ids: idsOf(others) }) as [string, number, string][]
  const told =
    events.length > 0
      ? statement(connection, TELLING_CHAPTERS)
          .raw()
          .all({ ids: idsOf(events) })
      : []
  const relationCountOf = new Map(relations)
  const mentionsOf = new Map(
    [...mentions, ...(told as typeof mentions)].map(([id, ...chapters]) => [id, chapters]),
  )
  return (assetId) => {
    const [chapterMentionCount = 0, recentChapterTitle = ''] = mentionsOf.get(assetId) ?? []
    return { relationCount: relationCountOf.get(assetId) ?? 0, chapterMentionCount, recentChapterTitle }
  }
}
