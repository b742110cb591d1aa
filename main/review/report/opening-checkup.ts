/*
 * Turns the chapters numbered 1 to 3 of a novel into a list of checkup items, each a status with a
 * message key and its parameters. The chapters are first read from the database and given their
 * density, ending and beats, except the one the caller brings ready made. The checkup itself then
 * works on those values alone and touches no database. Items follow the order of the chapters, and
 * one item on the total length closes the list. Where beats or density bands are missing, an item
 * says "unavailable" instead of an error being thrown.
 */
import { analyzeChapterEnding, type ChapterEndingShape } from '../../../shared/lint/engine/index.ts'
import { splitParagraphs } from '../../../shared/lint/index.ts'
import type { SubmissionPlatform } from '../../../shared/novel/index.ts'
import {
  type BeatType,
  type ChapterBeat,
  DENSITY_MEASURES,
  type NarrativeDensityCurve,
  type OpeningCheckup,
  type OpeningCheckupItem,
} from '../../../shared/review/index.ts'
import { localWordCount } from '../../../shared/text/index.ts'
import { hashChapterContent, placeOf } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { readBeatAnnotation } from './beats.ts'
import { computeNarrativeDensityCurve } from './density.ts'

// Whether the first chapters of a Chinese web novel hold what its readers decide by. Nothing here judges: it says what
// stands where.

const OPENING_WINDOW_MAX_ORDER_INDEX = 3
/** As much of a chapter's end as a reader has in mind who turns to the next one. */
const HOOK_TAIL_CHARS = 300
/** What readers of all platforms are used to. */
export const CHAPTER_WORD_COUNT_BAND = { min: 2000, max: 4000 }

/**
 * Chapters count from 1, so 0 lies outside. The lower bound is written again in the SQL of
 * OPENING_CHAPTERS; both must change together.
 */
export const isOpeningWindowChapter = (orderIndex: number): boolean =>
  orderIndex >= 1 && orderIndex <= OPENING_WINDOW_MAX_ORDER_INDEX

/**
 * Density, ending and beats must belong to this very text: the items hold beat paragraph indexes
 * against a fresh split of it.
 */
export interface OpeningChapter {
  chapterId: string
  orderIndex: number
  text: string
  density: NarrativeDensityCurve
  ending: ChapterEndingShape | null
  /** Null when nobody has marked them in this text. */
  beats: readonly ChapterBeat[] | null
}

/**
 * Goes after FROM and takes one parameter, the project id. BETWEEN includes both ends.
 */
const OPENING_CHAPTERS = `chapters
  WHERE project_id = ? AND deleted_at IS NULL AND order_index BETWEEN 1 AND ${OPENING_WINDOW_MAX_ORDER_INDEX}`

/**
 * Without an ORDER BY the ids come in no promised order, unlike the rows of readOpeningChapters.
 */
export const listOpeningChapterIds = (connection: Connection, projectId: string): string[] =>
  statement(connection, `SELECT id FROM ${OPENING_CHAPTERS}`).pluck().all(projectId) as string[]

/** The first chapters in their order; of the one at hand all is known already. */
export function readOpeningChapters(
  connection: Connection,
  projectId: string,
  primary: OpeningChapter,
): OpeningChapter[] {
  // A NULL plain_text is read as an empty string, so what is computed below gets a string and not
  // null.
  const rows = statement(
    connection,
    `SELECT id AS chapterId, order_index AS orderIndex, coalesce(plain_text, '') AS text FROM ${OPENING_CHAPTERS}
     ORDER BY ${placeOf('chapters')}`,
  ).all(projectId) as Pick<OpeningChapter, 'chapterId' | 'orderIndex' | 'text'>[]
  return rows.map(({ chapterId, orderIndex, text }) => {
    // The row's own text is dropped in favour of the caller's. A primary that is not among the
    // rows is not added.
    if (chapterId === primary.chapterId) return primary
    // The lookup goes by a hash of the text just read, so that beats marked in another wording are
    // not laid over this one.
    const annotation = readBeatAnnotation(connection, { chapterId, proseHash: hashChapterContent(text) })
    return {
      chapterId,
      orderIndex,
      text,
      density: computeNarrativeDensityCurve(text),
      ending: analyzeChapterEnding(text),
      beats: annotation?.beats ?? null,
    }
  })
}

export function computeOpeningCheckup(
  chapters: readonly OpeningChapter[],
  platform: SubmissionPlatform | null,
): OpeningCheckup {
  const totalWordCount = chapters.reduce((total, { text }) => total + localWordCount(text), 0)
  // Chapter 1 gives three items and the others two, so a full opening of three chapters gives 3 +
  // 2 + 2, and 1 for the length.
  const items = chapters.flatMap((chapter) => [
    hookItem(chapter),
    ...(chapter.orderIndex === 1 ? [firstTurnItem(chapter)] : []),
    densityItem(chapter),
  ])
  const chapterCount = chapters.length
  return {
    platform,
    chapterCount,
    items: [...items, totalLengthItem(chapterCount, totalWordCount, platform)],
  }
}

type Detail = OpeningCheckupItem['detail']['key']

/**
 * The part before the dot becomes the item's key: 'hookAtChapterEnd.present' gives
 * 'hookAtChapterEnd'. Numbers go out as strings. A null chapter marks an item about the opening as
 * a whole.
 */
const item = (
  chapter: OpeningChapter | null,
  status: OpeningCheckupItem['status'],
  key: Detail,
  params: Record<string, number> = {},
): OpeningCheckupItem => ({
  key: key.split('.')[0] as OpeningCheckupItem['key'],
  chapterId: chapter?.chapterId ?? null,
  orderIndex: chapter?.orderIndex ?? null,
  status,
  detail: {
    key,
    params: Object.fromEntries(Object.entries(params).map(([name, value]) => [name, String(value)])),
  },
})

/** In the order of the chapter. */
const beatsOfType = (beats: readonly ChapterBeat[], type: BeatType, paragraphCount: number): ChapterBeat[] =>
  beats
    .filter((beat) => beat.type === type && beat.paragraphIndex < paragraphCount)
    .toSorted((one, other) => one.paragraphIndex - other.paragraphIndex)

function hookItem(chapter: OpeningChapter): OpeningCheckupItem {
  const { beats, ending, text } = chapter
  if (!beats) {
    // Without beats nobody can say where a hook stands, so the item falls back on the shape of the
    // ending, if there is one.
    if (!ending) return item(chapter, 'unavailable', 'hookAtChapterEnd.unannotated')
    const shape = ending.isFlat ? 'unannotatedFlat' : 'unannotatedShaped'
    return item(chapter, 'unavailable', `hookAtChapterEnd.${shape}`, { chars: ending.tailChars })
  }
  const paragraphs = splitParagraphs(text)
  // Walks back by whole paragraphs until 300 characters are reached, and the one that crosses the
  // limit counts in full. Lengths of 200, 250 and 100 give 100, then 350, and stop with fromIndex
  // at 1. A shorter text is taken whole, with fromIndex at 0.
  let fromIndex = paragraphs.length
  let chars = 0
  while (fromIndex > 0 && chars < HOOK_TAIL_CHARS) chars += paragraphs[--fromIndex]!.text.length
  const hooks = beatsOfType(beats, 'hook', paragraphs.length)
  // The hooks are sorted, so this is the earliest one; its place is reported when none stands in
  // the tail.
  const [first] = hooks
  if (!first) return item(chapter, 'attention', 'hookAtChapterEnd.absent')
  if (hooks.some(({ paragraphIndex }) => paragraphIndex >= fromIndex))
    return item(chapter, 'info', 'hookAtChapterEnd.present', { chars })
  const paragraph = first.paragraphIndex + 1
  return item(chapter, 'attention', 'hookAtChapterEnd.elsewhere', { paragraph, chars })
}

function firstTurnItem(chapter: OpeningChapter): OpeningCheckupItem {
  const { beats, text } = chapter
  if (!beats) return item(chapter, 'unavailable', 'firstTurnPosition.unannotated')
  const total = splitParagraphs(text).length
  const [turn] = beatsOfType(beats, 'turn', total)
  if (!turn) return item(chapter, 'info', 'firstTurnPosition.none')
  const paragraph = turn.paragraphIndex + 1
  // The total cannot be 0 here, because a turn is found only at an index below it. Paragraph 1 of
  // 3 gives 33.
  const percent = Math.round((paragraph / total) * 100)
  return item(chapter, 'info', 'firstTurnPosition.found', { paragraph, total, percent })
}

/** Sums of fractions end in another last digit than what they are held against. */
const ROUNDING = 1e-9

function densityItem(chapter: OpeningChapter): OpeningCheckupItem {
  const { points, bands } = chapter.density
  if (!bands) return item(chapter, 'unavailable', 'densityProfile.tooShort')
  // A point counts once, however many of its measures leave their band. A value of 0.1 + 0.2
  // against a high of 0.3 is still inside, thanks to the tolerance.
  const isOutside = (point: (typeof points)[number]) =>
    DENSITY_MEASURES.some(
      (measure) =>
        point[measure] < bands[measure].low - ROUNDING || point[measure] > bands[measure].high + ROUNDING,
    )
  const count = points.filter(isOutside).length
  const total = points.length
  return count > 0
    ? item(chapter, 'info', 'densityProfile.outside', { count, total })
    : item(chapter, 'info', 'densityProfile.even', { total })
}

function totalLengthItem(
  count: number,
  words: number,
  platform: SubmissionPlatform | null,
): OpeningCheckupItem {
  if (!platform) return item(null, 'info', 'totalLengthBand.neutral', { count, words })
  // The band grows with the number of chapters: three of them make 6000 to 12000, both ends
  // included. The platform decides only whether the band is applied, not how wide it is.
  const [min, max] = [CHAPTER_WORD_COUNT_BAND.min * count, CHAPTER_WORD_COUNT_BAND.max * count]
  return words >= min && words <= max
    ? item(null, 'info', 'totalLengthBand.inside', { count, words, min, max })
    : item(null, 'attention', 'totalLengthBand.outside', { count, words, min, max })
}
