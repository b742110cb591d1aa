/*
 * Turns the previous chapter and the marked mentions of the scene's assets into reading
 * instructions. The ending comes first, then windows around mentions whose stored place still fits
 * the text, then a keyword search for assets with no such mention. Stored places count in the raw
 * text, while hints count in its prose form, so each place is converted before ranges are merged
 * and padded.
 */
import { proseOf } from '../../../shared/document/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import type { SceneAsset } from './continuity.ts'

/**
 * Where in the previous chapter to read on: the ledger says what happened there, not how it left its people. Places are
 * those of the text with a line for each paragraph, as the assistant reads it.
 */
export type ProseReadHint =
  | { kind: 'chapter_ending'; offset: number; maxChars: number }
  | { kind: 'mention_range'; offset: number; maxChars: number; keywords: string[]; assetRefs: string[] }
  | { kind: 'keyword_search'; keywords: string[]; assetRefs: string[] }

const ENDING_CHARS = 3000
const MERGE_GAP = 400
const PAD_BEFORE = 200
const PAD_AFTER = 400
const [MIN_CHARS, MAX_CHARS] = [600, 2000]
const MAX_RANGES = 4
const MAX_KEYWORDS = 12

interface Mention {
  assetId: string
  text: string | null
  start: number | null
  end: number | null
}

interface Range {
  start: number
  end: number
  assetIds: Set<string>
}

export function buildProseReadHints(
  connection: Connection,
  projectId: string,
  previous: { id: string; plainText: string },
  assets: readonly SceneAsset[],
): ProseReadHint[] {
  const { id: chapterId, plainText } = previous
  const totalChars = proseOf(plainText).length
  if (!totalChars) return []
  // A chapter of 4500 characters gives offset 1500 and 3000 characters; one of 1000 is read whole
  // from 0.
  const maxChars = Math.min(totalChars, ENDING_CHARS)
  const ending: ProseReadHint = { kind: 'chapter_ending', offset: totalChars - maxChars, maxChars }

  const mentions = readMentions(connection, projectId, chapterId, assets)
  // Somebody may have written before the words since they were marked.
  const isThere = ({ text, start, end }: Mention) =>
    start !== null && end !== null && end > start && (!text || plainText.slice(start, end) === text)
  const located = mentions.filter(isThere)
  // Converts a raw offset by measuring the prose form of everything before it. Using the raw
  // offset directly would drift further with each paragraph break.
  const place = (offset: number) => proseOf(plainText.slice(0, offset)).length
  const ranges = mergeRanges(
    located.map(({ assetId, start, end }) => ({ assetId, start: place(start!), end: place(end!) })),
  )
  const wordsFor = (ids: ReadonlySet<string>, more: readonly string[] = []) => {
    const own = mentions.flatMap(({ assetId, text }) => (ids.has(assetId) && text?.trim()) || [])
    return [...new Set([...own, ...more])].slice(0, MAX_KEYWORDS)
  }

  const found = new Set(located.map(({ assetId }) => assetId))
  // One located mention is enough to keep an asset out of the search, even if its other mentions
  // no longer fit.
  const unlocated = new Set(mentions.map(({ assetId }) => assetId).filter((id) => !found.has(id)))
  const names = assets
    .filter(({ assetId }) => unlocated.has(assetId))
    .flatMap(({ name, aliases }) => [name, ...aliases])
  return [
    ending,
    ...ranges.slice(0, MAX_RANGES).map(({ start, end, assetIds }): ProseReadHint => {
      const offset = Math.max(0, start - PAD_BEFORE)
      // A range 3600 to 3603 gives offset 3400 and span 3 + 200 + 400 = 603. A merged range longer
      // than 1400 reaches the limit of 2000 and loses its tail.
      const span = Math.max(MIN_CHARS, Math.min(MAX_CHARS, end - start + PAD_BEFORE + PAD_AFTER))
      return {
        kind: 'mention_range',
        offset,
        maxChars: Math.min(totalChars - offset, span),
        keywords: wordsFor(assetIds),
        assetRefs: [...assetIds].sort(),
      }
    }),
    ...(unlocated.size
      ? [
          {
            kind: 'keyword_search',
            keywords: wordsFor(unlocated, names),
            assetRefs: [...unlocated].sort(),
          } as const,
        ]
      : []),
  ]
}

/**
 * The ids travel as one JSON array, so the SQL text stays the same for any number of assets.
 */
const readMentions = (
  connection: Connection,
  projectId: string,
  chapterId: string,
  assets: readonly SceneAsset[],
): Mention[] =>
  statement(
    connection,
    `SELECT asset_id AS assetId, mention_text AS text, text_range_start AS start, text_range_end AS end
     FROM asset_mentions
     WHERE project_id = ? AND chapter_id = ? AND deleted_at IS NULL
       AND asset_id IN (SELECT value FROM json_each(?))
     ORDER BY text_range_start, asset_id, id`,
  ).all(projectId, chapterId, JSON.stringify(assets.map(({ assetId }) => assetId))) as Mention[]

/** Places that lie close together are read in one go. */
function mergeRanges(ranges: readonly { assetId: string; start: number; end: number }[]): Range[] {
  const merged: Range[] = []
  // Sorting by start lets each range be compared with the last merged one alone.
  for (const { assetId, start, end } of ranges.toSorted((one, other) => one.start - other.start)) {
    const last = merged.at(-1)
    // After a range 100 to 103, one starting at 503 still joins it, while one starting at 504
    // opens a new range.
    if (last && start <= last.end + MERGE_GAP) {
      // A range may lie wholly inside the last one, so its end must not pull the merged end back.
      last.end = Math.max(last.end, end)
      last.assetIds.add(assetId)
    } else merged.push({ start, end, assetIds: new Set([assetId]) })
  }
  return merged
}
