import {
  type AssetDetail,
  type AssetType,
  EVENT_INVOLVED_RELATION_TYPE,
  ownTextOf,
} from '../../../../shared/story/index.ts'
import type { ToolInstance } from '../../../assistant/record/index.ts'
import { placeBehind } from '../../../novel/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import {
  getAsset,
  getWritingFrontierOrder,
  readRelationsForAssetAtOrder,
  withoutAliases,
} from '../../../story/index.ts'
import { baselineRevision } from '../relationships/baseline.ts'
import { noteSeenText } from '../whole-texts.ts'

const SHOWN_SETTING = 4000
const SHOWN_NOTES = 2000
const SHOWN_RELATIONS = 40
/** Of a whole profile; with more the model would get pieces of it. */
const MAX_BYTES = 48 * 1024

/**
 * An asset as the model reads it. `isWhole` gives all that was added to its setting, unless that is longer than a result
 * can be: only what was shown to its end can be replaced.
 */
export function readAssetProfile(
  connection: Connection,
  projectId: string | null,
  assetId: string,
  isWhole: boolean,
) {
  const asset = getAsset(connection, assetId, projectId)
  if (!asset) return undefined
  const { id, type, name, aliases, importance, tags, coreSetting, supplementarySettings: notes } = asset
  const metadata = withoutAliases(asset.metadata)
  const { relations, relationsTruncated } = relationsOf(connection, projectId, assetId, type)
  const profile = {
    id,
    type,
    name,
    ...(aliases.length > 0 && { aliases }),
    importance,
    tags,
    coreSetting: coreSetting.slice(0, SHOWN_SETTING),
    supplementarySettings: notes,
    typedDetail: asset.typedDetail.detail,
    ...(Object.keys(metadata).length > 0 && { metadata }),
    relations,
    relationsTruncated,
    kind: type === 'event' ? 'world_asset_event' : 'world_asset',
  }
  if (!isWhole || Buffer.byteLength(JSON.stringify(profile)) > MAX_BYTES)
    profile.supplementarySettings = notes.slice(0, SHOWN_NOTES)
  const truncated = coreSetting.length > SHOWN_SETTING || profile.supplementarySettings.length < notes.length
  return { ...profile, ...(truncated && { truncated }) }
}

/** Those that hold where the book ends now. */
function relationsOf(connection: Connection, projectId: string | null, assetId: string, type: AssetType) {
  if (projectId === null) return { relations: [], relationsTruncated: false }
  const frontier = getWritingFrontierOrder(connection, projectId)
  // Main characters take part in thousands of events, among which nobody would find whom they are married to.
  const all = readRelationsForAssetAtOrder(connection, projectId, assetId, placeBehind(frontier))
    .filter(({ relationType }) => type === 'event' || relationType !== EVENT_INVOLVED_RELATION_TYPE)
    .sort((one, other) => (one.relationRef < other.relationRef ? -1 : 1))
  const nameOf = connection.prepare('SELECT name FROM assets WHERE id = ?').pluck()
  return {
    relations: all
      .slice(0, SHOWN_RELATIONS)
      .map(({ relationRef, sourceAssetId, targetAssetId, ...rest }) => ({
        relationRef,
        sourceAssetId,
        sourceName: nameOf.get(sourceAssetId) as string,
        targetAssetId,
        targetName: nameOf.get(targetAssetId) as string,
        relationType: rest.relationType,
        description: rest.description ?? '',
        revision: baselineRevision(connection, projectId, relationRef),
      })),
    relationsTruncated: all.length > SHOWN_RELATIONS,
  }
}

/** What a change of an asset replaces as a whole, by the fields in which it is sent. */
export const wholeTextsOf = ({ id, aliases, supplementarySettings, typedDetail }: AssetDetail) => ({
  aliases: { of: ['assets', id, 'aliases'], text: aliases.join(' · ') },
  supplementarySettings: { of: ['assets', id, 'supplementary-settings'], text: supplementarySettings },
  detailText: { of: ['assets', id, 'detail'], text: ownTextOf(typedDetail) },
})

/** Notes what the model has before its eyes with a profile: everything but the end of long notes. */
export function noteShownProfile(
  connection: Connection,
  call: ToolInstance,
  { id, supplementarySettings: shown }: { id: string; supplementarySettings: string },
): void {
  const texts = wholeTextsOf(getAsset(connection, id)!)
  noteSeenText(connection, call, texts.aliases)
  noteSeenText(connection, call, texts.detailText)
  noteSeenText(connection, call, texts.supplementarySettings, shown)
}
