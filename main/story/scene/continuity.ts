import { type Connection, statement } from '../../runtime/index.ts'
import { distinctIds } from '../given-text.ts'
import { collectAssetAliases } from '../assets/index.ts'
import { VISIBLE_IN_PROJECT } from '../membership.ts'

/** Why somebody or something belongs to a scene, the weightiest reason first. */
const NOMINATION_SOURCES = [
  'explicit',
  'pov_input',
  'chapter_pov',
  'plan_required',
  'previous_chapter_mention',
] as const
type NominationSource = (typeof NOMINATION_SOURCES)[number]

export type Nominations = Readonly<Record<NominationSource, readonly string[]>>

export interface ContinuityAsset {
  assetId: string
  name: string
  type: string
  sources: NominationSource[]
}

/** With the names under which claims and chapters may speak of it. */
export interface SceneAsset extends ContinuityAsset {
  aliases: string[]
}

const MAX_CONTINUITY_ASSETS = 12

/** Who and what the novel has of these, those nominated for the weightiest reasons first. */
export function resolveSceneAssets(
  connection: Connection,
  projectId: string,
  nominations: Nominations,
): { assets: SceneAsset[]; visible: ReadonlyMap<string, string> } {
  const find = statement(
    connection,
    `SELECT name, type, metadata_json AS metadata FROM assets WHERE id = @id AND ${VISIBLE_IN_PROJECT}`,
  )
  const found = new Map<string, SceneAsset>()
  for (const source of NOMINATION_SOURCES) {
    for (const id of distinctIds(nominations[source])) {
      const known = found.get(id)
      if (known) {
        known.sources.push(source)
        continue
      }
      const row = find.get({ id, projectId }) as
        | { name: string; type: string; metadata: string | null }
        | undefined
      if (!row) continue
      const { name, type, metadata } = row
      found.set(id, { assetId: id, name, type, sources: [source], aliases: collectAssetAliases(metadata) })
    }
  }
  return {
    assets: [...found.values()].slice(0, MAX_CONTINUITY_ASSETS),
    visible: new Map([...found.values()].map(({ assetId, name }) => [assetId, name])),
  }
}

/** What a chapter speaks of, the most important first: of a crowded chapter not all can be shown. */
export const readMentionedAssets = (connection: Connection, projectId: string, chapterId: string): string[] =>
  statement(
    connection,
    `SELECT assets.id FROM assets
     WHERE assets.deleted_at IS NULL AND assets.id IN (
       SELECT asset_id FROM asset_mentions WHERE project_id = ? AND chapter_id = ? AND deleted_at IS NULL
     )
     ORDER BY coalesce(assets.importance, 3) DESC, assets.id`,
  )
    .pluck()
    .all(projectId, chapterId) as string[]
