import type {
  AssetImportance,
  AssetMatchCandidate,
  AssetMatchReason,
  MatchAssetsInput,
} from '../../../shared/story/index.ts'
import { requireText } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import {
  assetTypeFromRow,
  collectAssetAliases,
  importanceFromRow,
  readAssetSummaries,
} from '../assets/index.ts'
import { listMentionedIds } from '../ledger/index.ts'
import { IDS_IN_PROJECT } from '../membership.ts'
import { comparableName, comparableText, findNames, holdsName, placesInGiven } from '../names.ts'
import { parseTags } from '../tags.ts'

const MATCHES = 20
const MAX_MATCHES = 50

const SCORES = {
  exact_name: 100,
  exact_alias: 90,
  name_in_text: 70,
  alias_in_text: 60,
  text_in_name: 35,
  already_mentioned: 25,
  tag: 12,
}

type AssetRow = [
  id: string,
  type: string,
  name: string,
  importance: number | null,
  updatedAt: number,
  metadataJson: string | null,
  tagsJson: string | null,
]

interface Named {
  id: string
  givenName: string
  importance: AssetImportance
  updatedAt: number
  /** All as `comparableName` gives them. */
  name: string
  aliases: string[]
  tags: string[]
}

interface Match extends Pick<Named, 'id' | 'givenName' | 'importance' | 'updatedAt'> {
  score: number
  reasons: Set<AssetMatchReason>
  /** What of the comparable text speaks of the asset; null when only an earlier mention does. */
  range: [start: number, end: number] | null
}

/**
 * The assets that a text speaks of, by name, alias or tag: a few selected words or a whole chapter. The best first; one
 * that the chapter mentions already is always among them.
 */
export function matchAssetsForText(connection: Connection, input: MatchAssetsInput): AssetMatchCandidate[] {
  const projectId = requireText(input.projectId, 'Project id is required.')
  const text = comparableText(input.text)
  if (!text.trim()) return []
  const assets = readNames(connection, { ...input, projectId })
  const places = findNames(
    text,
    assets.flatMap(({ name, aliases, tags }) => [name, ...aliases, ...tags]),
  )
  const { chapterId } = input
  const mentioned = new Set(chapterId ? listMentionedIds(connection, projectId, chapterId) : [])
  const matches = assets
    .map((asset) => rate(asset, text, places, mentioned.has(asset.id)))
    .filter(({ score }) => score > 0)
    .map((match) => ({ ...match, score: match.score + match.importance }))
    .sort(
      (one, other) =>
        other.score - one.score ||
        other.importance - one.importance ||
        other.updatedAt - one.updatedAt ||
        one.givenName.localeCompare(other.givenName),
    )
    .slice(0, Math.min(Math.max(input.limit ?? MATCHES, 1), MAX_MATCHES))

  const summaries = readAssetSummaries(
    connection,
    matches.map(({ id }) => id),
    projectId,
  )
  const placeInGiven = placesInGiven(input.text)
  return matches.map(({ score, reasons, range }, index) => {
    const [textRangeStart, textRangeEnd] = range ? range.map(placeInGiven) : [null, null]
    return {
      asset: summaries[index]!,
      score,
      reasons: [...reasons],
      matchedText: range ? input.text.slice(textRangeStart!, textRangeEnd!) : '',
      textRangeStart: textRangeStart!,
      textRangeEnd: textRangeEnd!,
    }
  })
}

function readNames(connection: Connection, input: MatchAssetsInput): Named[] {
  const { projectId, ignoredAssetIds, assetTypes } = input
  const ignored = new Set(ignoredAssetIds)
  const rows = statement(
    connection,
    `SELECT id, type, name, importance, updated_at, metadata_json, tags_json FROM assets
     WHERE id IN (${IDS_IN_PROJECT}) AND deleted_at IS NULL`,
  )
    .raw()
    .all({ projectId }) as AssetRow[]
  // A novel has few sets of tags, and thousands of assets.
  const tagsOf = new Map<string | null, string[]>()
  const readTags = (json: string | null) => {
    let tags = tagsOf.get(json)
    if (!tags) tagsOf.set(json, (tags = parseTags(json).map(comparableName)))
    return tags
  }
  return rows
    .filter(
      ([id, type]) =>
        !ignored.has(id) && (!assetTypes?.length || assetTypes.includes(assetTypeFromRow(type))),
    )
    .map(([id, , givenName, importance, updatedAt, metadataJson, tagsJson]) => ({
      id,
      givenName,
      importance: importanceFromRow(importance),
      updatedAt,
      name: comparableName(givenName),
      aliases: collectAssetAliases(metadataJson).map(comparableName).filter(Boolean),
      tags: readTags(tagsJson),
    }))
}

function rate(
  { name, aliases, tags, ...asset }: Named,
  text: string,
  places: ReadonlyMap<string, number>,
  isMentioned: boolean,
): Match {
  const match: Match = { ...asset, score: 0, reasons: new Set(), range: null }
  const words = text.trim()
  const add = (score: number, reason: AssetMatchReason, found: string) => {
    match.score += score
    match.reasons.add(reason)
    const start = places.get(found) ?? text.indexOf(found)
    match.range ??= [start, start + found.length]
  }
  if (name === words) add(SCORES.exact_name, 'exact_name', name)
  else if (places.has(name)) add(SCORES.name_in_text, 'contained_in_text', name)
  else if (words.length < name.length && holdsName(name, words)) {
    add(SCORES.text_in_name, 'text_contained_in_name', words)
  }
  for (const alias of aliases) {
    if (alias === words) add(SCORES.exact_alias, 'exact_alias', alias)
    else if (places.has(alias)) add(SCORES.alias_in_text, 'contained_in_text', alias)
  }
  for (const tag of tags) if (places.has(tag)) add(SCORES.tag, 'tag_match', tag)
  if (isMentioned) {
    match.score += SCORES.already_mentioned
    match.reasons.add('already_mentioned')
  }
  return match
}
