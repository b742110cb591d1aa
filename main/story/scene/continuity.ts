import { type AssetType, EVENT_INVOLVED_RELATION_TYPE, ownTextOf } from '../../../shared/story/index.ts'
import { cutText } from '../../../shared/text/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { collectAssetAliases, getTypedDetail } from '../assets/index.ts'
import { distinctIds } from '../given-text.ts'
import { VISIBLE_IN_PROJECT } from '../membership.ts'
import { matchAssetsForText } from '../mentions/index.ts'

/** Why somebody or something belongs to a scene, the weightiest reason first. */
const NOMINATION_SOURCES = [
  'explicit',
  'pov_input',
  'chapter_pov',
  'plan_required',
  'outline_mention',
  'previous_chapter_mention',
] as const
type NominationSource = (typeof NOMINATION_SOURCES)[number]

export type Nominations = Readonly<Record<NominationSource, readonly string[]>>

export interface ContinuityAsset {
  assetId: string
  name: string
  type: AssetType
  /** Who or what it is, as its author has put it; its beginning where that is long. */
  setting: string
  /** What a character would never do, what a thing can't do: the text that only its kind has. */
  ownText: string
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
        | { name: string; type: AssetType; setting: string; metadata: string | null }
        | undefined
      if (!row) continue
      const { metadata, ...asset } = row
      const longest = source === 'previous_chapter_mention' ? PASSING_SETTING_LENGTH : SETTING_LENGTH
      found.set(id, {
        assetId: id,
        ...asset,
        setting: beginningOf(asset.setting, longest),
        ownText: beginningOf(ownTextOf(getTypedDetail(connection, id, asset.type)), SETTING_LENGTH),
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

function beginningOf(text: string, length: number): string {
  const whole = text.trim()
  return whole.length > length ? `${cutText(whole, length)}…` : whole
}

/** What a chapter speaks of, the most important first: of a crowded chapter not all can be shown. */
export function readMentionedAssets(connection: Connection, projectId: string, chapterId: string): string[] {
  const weightiestOf = (ids: string) =>
    statement(
      connection,
      `SELECT id FROM assets WHERE deleted_at IS NULL AND id IN (${ids})
       ORDER BY coalesce(importance, 3) DESC, id`,
    ).pluck()
  const mentioned = weightiestOf(
    `SELECT asset_id FROM asset_mentions
     WHERE project_id = @projectId AND chapter_id = @chapterId AND deleted_at IS NULL`,
  ).all({ projectId, chapterId }) as string[]
  if (mentioned.length) return mentioned
  // Nobody has said who is in it. Those who took part in what it tells are.
  return weightiestOf(
    `SELECT target_asset_id FROM asset_relation_changes
     WHERE source_chapter_id = @chapterId AND relation_type = @type AND action = 'set' AND deleted_at IS NULL`,
  ).all({ chapterId, type: EVENT_INVOLVED_RELATION_TYPE }) as string[]
}

/** Whom and what the outline of a chapter calls by name. */
export const readOutlinedAssets = (connection: Connection, projectId: string, outline: string): string[] =>
  matchAssetsForText(connection, { projectId, text: outline })
    .filter(({ reasons }) => reasons.some((reason) => reason !== 'tag_match'))
    .map(({ asset }) => asset.id)
