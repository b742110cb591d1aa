import { cutText } from '../../../shared/text/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { collectAssetAliases, getTypedDetail } from '../assets/index.ts'
import { distinctIds } from '../given-text.ts'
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
  /** Who or what it is, as its author has put it; its beginning where that is long. */
  setting: string
  /** What a character would never do. */
  taboos: string
  sources: NominationSource[]
}

/** With the names under which claims and chapters may speak of it. */
export interface SceneAsset extends ContinuityAsset {
  aliases: string[]
}

const MAX_CONTINUITY_ASSETS = 12
const SETTING_LENGTH = 500
/** Of those who are here only because the chapter before speaks of them. */
const PASSING_SETTING_LENGTH = 120

/** Who and what the novel has of these, those nominated for the weightiest reasons first. */
export function resolveSceneAssets(
  connection: Connection,
  projectId: string,
  nominations: Nominations,
): { assets: SceneAsset[]; visible: ReadonlyMap<string, string> } {
  const find = statement(
    connection,
    `SELECT name, type, coalesce(core_setting, '') AS setting, metadata_json AS metadata
     FROM assets WHERE id = @id AND ${VISIBLE_IN_PROJECT}`,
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
        | { name: string; type: string; setting: string; metadata: string | null }
        | undefined
      if (!row) continue
      const { metadata, ...asset } = row
      const longest = source === 'previous_chapter_mention' ? PASSING_SETTING_LENGTH : SETTING_LENGTH
      found.set(id, {
        assetId: id,
        ...asset,
        setting: beginningOf(asset.setting, longest),
        taboos: asset.type === 'character' ? readTaboos(connection, id) : '',
        sources: [source],
        aliases: collectAssetAliases(metadata),
      })
    }
  }
  return {
    assets: [...found.values()].slice(0, MAX_CONTINUITY_ASSETS),
    visible: new Map([...found.values()].map(({ assetId, name }) => [assetId, name])),
  }
}

function readTaboos(connection: Connection, assetId: string): string {
  const { type, detail } = getTypedDetail(connection, assetId, 'character')
  return beginningOf((type === 'character' && detail?.taboos) || '', SETTING_LENGTH)
}

function beginningOf(text: string, length: number): string {
  const whole = text.trim()
  return whole.length > length ? `${cutText(whole, length)}…` : whole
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
