/*
 * Gathers everything a detail view of one asset needs: the row, its summary, typed detail,
 * relations, mentions and state changes. The row is read first and turned into a summary, and only
 * if both exist are the other parts fetched by its id. The projectId travels through the reads
 * that can be narrowed to one novel; null there means no narrowing. Mentions and state changes are
 * each joined to the live chapters of the projects they occur in.
 */
import type {
  AssetDetail,
  AssetMention,
  AssetStateChange,
  AssetSummary,
  RelationSummary,
} from '../../../shared/story/index.ts'
import { placeOf } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { listCurrentRelationSummariesForAsset } from '../ledger/index.ts'
import { collectAssetAliases, parseMetadata } from './metadata.ts'
import { ASSET_COLUMNS, type AssetRow, liveChapters, readAssetSummaries, toSummaries } from './summaries.ts'
import { getTypedDetail } from './typed-details.ts'

/**
 * Caps the mentions of one asset; the query sorts before it cuts, so the earliest places are kept.
 */
const MENTIONS = 12

type WholeRow = AssetRow & { supplementarySettings: string | null; metadataJson: string | null }

/** All that is known of a live asset: in one novel, or in every novel that uses it. */
export function getAsset(
  connection: Connection,
  id: string,
  projectId: string | null = null,
): AssetDetail | null {
  // The id is trimmed for this lookup only; later reads use row.id as stored.
  const row = statement(
    connection,
    `SELECT ${ASSET_COLUMNS}, core_setting AS coreSetting, supplementary_settings AS supplementarySettings,
       metadata_json AS metadataJson
     FROM assets WHERE id = ? AND deleted_at IS NULL`,
  ).get(id.trim()) as WholeRow | undefined
  // Destructuring an empty list leaves summary undefined, so a missing row and a row that yields
  // no summary both end in null.
  const [summary] = row ? toSummaries(connection, [row], projectId) : []
  if (!row || !summary) return null
  const typedDetail = getTypedDetail(connection, row.id, summary.type)
  const relations = listCurrentRelationSummariesForAsset(connection, row.id, projectId)
  // Null texts become empty strings. The Set drops repeated aliases but keeps the order of first
  // appearance: A, B, A gives A, B.
  return {
    ...summary,
    coreSetting: row.coreSetting ?? '',
    supplementarySettings: row.supplementarySettings ?? '',
    metadata: parseMetadata(row.metadataJson),
    aliases: [...new Set(collectAssetAliases(row.metadataJson))],
    relations,
    mentions: listAssetMentions(connection, row.id, projectId),
    relatedAssets: getRelatedAssets(connection, row.id, relations, projectId),
    typedDetail,
    stateChanges: listAssetStateChanges(connection, row.id, projectId),
  }
}

/** The first places in the book that name the asset. */
export function listAssetMentions(
  connection: Connection,
  assetId: string,
  projectId: string | null = null,
): AssetMention[] {
  // The mentions are used twice, to find the projects whose chapters matter and as the rows
  // themselves, so they are materialized once. The inner join drops a mention whose chapter is not
  // live. Within a chapter, those without a start come first, and created_at and id settle ties so
  // that the cut at the limit is stable.
  return statement(
    connection,
    `WITH mentions AS MATERIALIZED (
       SELECT * FROM asset_mentions
       WHERE asset_id = @assetId AND deleted_at IS NULL AND (@projectId IS NULL OR project_id = @projectId)
     ), ${liveChapters('SELECT project_id FROM mentions')}
     SELECT mentions.id, mentions.project_id AS projectId, mentions.chapter_id AS chapterId,
       live.title AS chapterTitle, mention_text AS mentionText, text_range_start AS textRangeStart,
       text_range_end AS textRangeEnd, mentions.created_at AS createdAt
     FROM mentions JOIN live ON live.id = mentions.chapter_id
     ORDER BY ${placeOf('live')}, text_range_start NULLS FIRST, mentions.created_at, mentions.id
     LIMIT ${MENTIONS}`,
  ).all({ assetId, projectId }) as AssetMention[]
}

/** The other end of each relation; whoever is related twice is named twice. */
export const getRelatedAssets = (
  connection: Connection,
  assetId: string,
  relations: readonly RelationSummary[],
  projectId: string | null = null,
): AssetSummary[] =>
  readAssetSummaries(
    connection,
    relations.map(({ sourceAssetId, targetAssetId }) =>
      sourceAssetId === assetId ? targetAssetId : sourceAssetId,
    ),
    projectId,
  )

/**
 * Flat shape of a joined row. Title and order hold real values only where chapterId is not null.
 */
type StateChangeRow = Omit<AssetStateChange, 'sourceChapter'> & {
  chapterId: string | null
  chapterTitle: string
  chapterOrder: number
}

/** The newest first. */
export function listAssetStateChanges(
  connection: Connection,
  assetId: string,
  projectId: string | null = null,
): AssetStateChange[] {
  // The left join keeps a change whose source chapter is absent or no longer live, unlike the
  // mentions above; its chapter columns are then null. Changes made at the same moment are ordered
  // by id.
  const rows = statement(
    connection,
    `WITH changes AS MATERIALIZED (
       SELECT * FROM visible_asset_state_deltas
       WHERE asset_id = @assetId AND deleted_at IS NULL AND (@projectId IS NULL OR project_id = @projectId)
     ), ${liveChapters('SELECT project_id FROM changes')}
     SELECT changes.id, changes.project_id AS projectId, asset_id AS assetId, facet, action, value,
       changes.created_at AS createdAt, live.id AS chapterId, live.title AS chapterTitle,
       live.order_index AS chapterOrder
     FROM changes LEFT JOIN live ON live.id = changes.source_chapter_id
     ORDER BY changes.created_at DESC, changes.id`,
  ).all({ assetId, projectId }) as StateChangeRow[]
  // Folds the three chapter columns into one object: c1, Dawn, 4 becomes a sourceChapter with that
  // id, title and orderIndex. A null id gives a null sourceChapter, not an object full of nulls.
  return rows.map(({ chapterId: id, chapterTitle: title, chapterOrder: orderIndex, ...change }) => ({
    ...change,
    sourceChapter: id === null ? null : { id, title, orderIndex },
  }))
}
