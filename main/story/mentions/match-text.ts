/*
 * Finds the assets that a text speaks of and ranks them. Names, aliases and tags are brought into
 * the same comparable form as the text, and the text is searched for all of them together. Each
 * asset is then rated by what was found, and the best are returned with their summaries. Positions
 * are found in the comparable text and translated back at the end, so that the ranges fit the text
 * as it was given.
 */
import type {
  AssetImportance,
  AssetMatchCandidate,
  AssetMatchReason,
  MatchAssetsInput,
} from '../../../shared/story/index.ts'
import { comparableText, placesInGiven } from '../../../shared/text/index.ts'
import { requireText } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import {
  assetTypeFromRow,
  collectAssetAliases,
  importanceFromRow,
  readAssetSummaries,
} from '../assets/index.ts'
import { listMentionedIds } from '../ledger/index.ts'
import { selectInProject } from '../membership.ts'
import { comparableName, findNames, holdsName } from '../names.ts'
import { parseTags } from '../tags.ts'

const MATCHES = 20
/**
 * Caps whatever limit the caller asks for.
 */
const MAX_MATCHES = 50

/**
 * Points add up on top of the asset's importance. A name found in a longer text together with one
 * of the asset's tags gives 70 + 12 = 82, plus the importance.
 */
const SCORES = {
  exact_name: 100,
  exact_alias: 90,
  name_in_text: 70,
  alias_in_text: 60,
  text_in_name: 35,
  already_mentioned: 25,
  tag: 12,
}

const byName = new Intl.Collator().compare

/**
 * Equal scores are settled by importance, then by the latest change, then by name.
 */
const bestFirst = (one: Match, other: Match): number =>
  other.score - one.score ||
  other.asset.importance - one.asset.importance ||
  other.asset.updatedAt - one.asset.updatedAt ||
  byName(one.asset.givenName, other.asset.givenName)

/** Read as a list: of thousands of rows that is the quicker way. */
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

interface Match {
  asset: Named
  score: number
  reasons: AssetMatchReason[]
  /** What of the comparable text speaks of the asset; null when only an earlier mention does. */
  found: string | null
}

/**
 * The assets that a text speaks of, by name, alias or tag: a few selected words or a whole chapter. The best first; one
 * that the chapter mentions already is always among them.
 */
export function matchAssetsForText(connection: Connection, input: MatchAssetsInput): AssetMatchCandidate[] {
  const projectId = requireText(input.projectId, 'Project id is required.')
  const text = comparableText(input.text)
  // The trimmed form serves only to compare the whole text with a name. The search needs the
  // untrimmed one, or the positions would be off by the leading blanks.
  const words = text.trim()
  if (!words) return []
  const assets = readNames(connection, { ...input, projectId })
  const names = new Set<string>()
  for (const { name, aliases, tags } of assets) {
    names.add(name)
    for (const alias of aliases) names.add(alias)
    for (const tag of tags) names.add(tag)
  }
  const places = findNames(text, names)
  const { chapterId } = input
  const mentioned = new Set(chapterId ? listMentionedIds(connection, projectId, chapterId) : [])
  // The limit is brought into 1 to 50: 0 becomes 1, and 80 becomes 50.
  const matches = assets
    .map((asset) => rate(asset, words, places, mentioned.has(asset.id)))
    .filter((match) => match !== null)
    .sort(bestFirst)
    .slice(0, Math.min(Math.max(input.limit ?? MATCHES, 1), MAX_MATCHES))

  // Summaries are read only for the assets that are returned. They are paired by index below, so
  // they must come in the order of these ids.
  const summaries = readAssetSummaries(
    connection,
    matches.map(({ asset }) => asset.id),
    projectId,
  )
  const placeInGiven = placesInGiven(input.text)
  return matches.map(({ score, reasons, found }, index) => {
    const candidate = { asset: summaries[index]!, score, reasons }
    if (found === null) return { ...candidate, matchedText: '', textRangeStart: null, textRangeEnd: null }
    // When the text is only a part of a name, `found` is the text's own words, which need not be
    // among the places; they are then looked up directly.
    const place = places.get(found) ?? text.indexOf(found)
    // Start and end are translated separately, since a stretch of the comparable text may differ
    // in length from the given one.
    const [start, end] = [placeInGiven(place), placeInGiven(place + found.length)]
    const matchedText = input.text.slice(start, end)
    return { ...candidate, matchedText, textRangeStart: start, textRangeEnd: end }
  })
}

const NAMES = selectInProject('id, type, name, importance, updated_at, metadata_json, tags_json')

function readNames(connection: Connection, input: MatchAssetsInput): Named[] {
  const { projectId, ignoredAssetIds, assetTypes } = input
  const ignored = new Set(ignoredAssetIds)
  const rows = statement(connection, NAMES).raw().all({ projectId }) as AssetRow[]
  // A novel has few sets of tags, and thousands of assets.
  const tagsOf = new Map<string | null, string[]>()
  // Assets with the same stored tags share one parsed array, so nobody may change it.
  const readTags = (json: string | null) => {
    let tags = tagsOf.get(json)
    if (!tags) tagsOf.set(json, (tags = parseTags(json).map(comparableName)))
    return tags
  }
  const assets: Named[] = []
  for (const [id, type, givenName, storedImportance, updatedAt, metadataJson, tagsJson] of rows) {
    if (ignored.has(id)) continue
    // An empty list of types filters nothing, just like a missing one.
    if (assetTypes?.length && !assetTypes.includes(assetTypeFromRow(type))) continue
    const name = comparableName(givenName)
    const aliases = collectAssetAliases(metadataJson).map(comparableName)
    const importance = importanceFromRow(storedImportance)
    assets.push({ id, givenName, importance, updatedAt, name, aliases, tags: readTags(tagsJson) })
  }
  return assets
}

/** Null when nothing speaks of the asset, as for most of them. */
function rate(
  asset: Named,
  words: string,
  places: ReadonlyMap<string, number>,
  isMentioned: boolean,
): Match | null {
  const { name, aliases, tags } = asset
  let match: Match | null = null
  // The first hit creates the match, starting from the importance. Each hit adds its points, but a
  // reason is listed once, and the first words found decide which place is shown.
  const add = (score: number, reason: AssetMatchReason, found?: string) => {
    match ??= { asset, score: asset.importance, reasons: [], found: null }
    match.score += score
    if (!match.reasons.includes(reason)) match.reasons.push(reason)
    match.found ??= found ?? null
  }
  // The name counts once at most, in its strongest form: equal to the text, contained in it, or
  // containing it.
  if (name === words) add(SCORES.exact_name, 'exact_name', name)
  else if (places.has(name)) add(SCORES.name_in_text, 'contained_in_text', name)
  else if (words.length < name.length && holdsName(name, words)) {
    add(SCORES.text_in_name, 'text_contained_in_name', words)
  }
  // Every alias counts for itself: two of them in the text give 120 points under a single reason.
  for (const alias of aliases) {
    if (alias === words) add(SCORES.exact_alias, 'exact_alias', alias)
    else if (places.has(alias)) add(SCORES.alias_in_text, 'contained_in_text', alias)
  }
  for (const tag of tags) if (places.has(tag)) add(SCORES.tag, 'tag_match', tag)
  // Passes no words, so an asset known only from an earlier mention is returned without a range.
  if (isMentioned) add(SCORES.already_mentioned, 'already_mentioned')
  return match
}
