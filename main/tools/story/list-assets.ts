/*
 * Answers one page of world assets, the latest first, taken from one novel or from the global
 * assets that belong to none. assetTarget settles which of the two is meant, listInOrder loads all
 * rows of that target, and the loop in run passes over those up to the cursor's place, filters the
 * rest in memory and stops once it knows whether more follow. The sort, isBehind and the cursor
 * must agree on updatedAt and id, or pages would repeat or lose assets.
 */
import { z } from 'zod'
import { ASSET_TYPES } from '../../../shared/story/index.ts'
import { DocumentError, resolveAgentProjectId } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { collectAssetAliases, holdsWords, parseTags, selectInProject } from '../../story/index.ts'
import { decodeCursor, encodeCursor } from '../catalogue/cursor.ts'
import { defineTool } from '../catalogue/tool.ts'

const EXCERPT_LENGTH = 160
const PAGE_LENGTH = 10
const MAX_PAGE_LENGTH = 50

/**
 * Trimming comes before the length check, so a filter of nothing but spaces is refused.
 */
const text = z.string().trim().min(1).max(200).nullish()

interface AssetRow {
  id: string
  type: string
  name: string
  tags: string | null
  metadata: string | null
  version: number
  updatedAt: number
}

export const listAssetsTool = (scope: ToolScope) =>
  defineTool({
    description:
      'List world asset definitions by type, any name, keyword or exact tag. Project scope is the active novel; general conversations can also choose global reusable assets. Follow nextCursor with unchanged filters.',
    input: z.strictObject({
      scope: z.enum(['global', 'project']).nullish(),
      type: z.enum(ASSET_TYPES).nullish(),
      name: text,
      keyword: text,
      tag: text,
      cursor: z.string().nullish(),
      limit: z.int().min(1).max(MAX_PAGE_LENGTH).nullish(),
    }),
    observes: 'asset',
    run: ({ scope: wanted, type = null, name = null, keyword = null, tag = null, cursor, limit }) =>
      scope.database.read((connection) => {
        const projectId = assetTarget(connection, scope, wanted ?? null)
        // Goes into both decodeCursor and encodeCursor, so a new filter belongs here too. The
        // limit stays out: a caller may change the page length between pages.
        const question = { sessionId: scope.sessionId, projectId, type, name, keyword, tag }
        const after = decodeCursor(cursor, question) as Pick<AssetRow, 'updatedAt' | 'id'> | undefined
        const length = limit ?? PAGE_LENGTH
        const page: AssetRow[] = []
        // Most assets need not be read for their texts.
        const readTexts = connection
          .prepare(
            "SELECT coalesce(core_setting, ''), coalesce(supplementary_settings, '') FROM assets WHERE id = ?",
          )
          .raw()
        const textsOf = ({ id }: AssetRow) => readTexts.get(id) as [core: string, supplementary: string]
        let hasMore = false
        for (const asset of listInOrder(connection, projectId)) {
          if (after && !isBehind(asset, after)) continue
          // The keyword test comes last because it alone runs a query for each asset; type, tag
          // and name have ruled out what they can by then. A tag must match whole.
          const isWanted =
            (!type || asset.type === type) &&
            (!tag || parseTags(asset.tags).includes(tag)) &&
            holdsWords(namesOf(asset), name) &&
            (!keyword || holdsWords([...namesOf(asset), ...textsOf(asset)], keyword))
          if (!isWanted) continue
          // One match too many ends the loop without joining the page. With a length of 10, the
          // eleventh match finds ten on the page and sets hasMore; if only ten match, it stays
          // false.
          hasMore = page.length === length
          if (hasMore) break
          page.push(asset)
        }
        const last = page.at(-1)
        return {
          kind: 'world_assets',
          scope: projectId ? 'project' : 'global',
          ...(projectId && { projectId }),
          items: page.map((asset) => ({
            id: asset.id,
            type: asset.type,
            name: asset.name,
            tags: parseTags(asset.tags),
            coreSettingExcerpt: textsOf(asset)[0].slice(0, EXCERPT_LENGTH),
            version: asset.version,
          })),
          hasMore,
          nextCursor:
            hasMore && last ? encodeCursor(question, { updatedAt: last.updatedAt, id: last.id }) : null,
        }
      }),
  })

/** The novel whose assets are meant; null for those that belong to none. */
export function assetTarget(
  connection: Connection,
  scope: ToolScope,
  wanted: 'global' | 'project' | null,
): string | null {
  const isGeneral = scope.role === 'author' && scope.scopeType === 'global'
  if (wanted === 'global' && !isGeneral)
    throw new DocumentError('SCOPE_DENIED', 'Global assets require a main general conversation.')
  if (wanted === 'global') return null
  try {
    return resolveAgentProjectId(connection, scope)
  } catch (error) {
    // Only a call that names no scope falls back to global assets, and only in a main general
    // conversation. An explicit 'project' without a novel keeps its error, as does every other
    // failure.
    const hasNoNovel = error instanceof DocumentError && error.code === 'PROJECT_REQUIRED'
    if (wanted === null && isGeneral && hasNoNovel) return null
    throw error
  }
}

/**
 * The aliases must match the fields of AssetRow, since the rows are cast unchecked, and the sort
 * relies on updatedAt.
 */
const COLUMNS =
  'id, type, name, tags_json AS tags, metadata_json AS metadata, version, updated_at AS updatedAt'

/** The latest first. */
const listInOrder = (connection: Connection, projectId: string | null): AssetRow[] =>
  connection
    .prepare(
      `${
        projectId
          ? selectInProject(COLUMNS)
          : `SELECT ${COLUMNS} FROM assets WHERE project_id IS NULL AND scope = 'global' AND deleted_at IS NULL`
      } ORDER BY updatedAt DESC, id DESC`,
    )
    .all({ projectId }) as AssetRow[]

const namesOf = ({ name, metadata }: AssetRow): string[] => [name, ...collectAssetAliases(metadata)]

/**
 * Strict, so the asset at the place itself is not listed twice. Behind (500, 'b') come (500, 'a')
 * and (400, 'z'), but not (500, 'c').
 */
const isBehind = (asset: AssetRow, place: Pick<AssetRow, 'updatedAt' | 'id'>): boolean =>
  asset.updatedAt < place.updatedAt || (asset.updatedAt === place.updatedAt && asset.id < place.id)
