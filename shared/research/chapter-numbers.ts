import {
  isBesideChapters,
  isNumberedTitle,
  isPrologue,
  numberInTitle,
  numberWanted,
} from '../novel/chapter-number.ts'
import type { ResearchAnalysis } from './analysis.ts'
import { lettersOf } from './quotations.ts'

interface PlacedChapter {
  /** Its place in the file, from 0. A title page has one, too. */
  ordinal: number
  title: string
  /** Of a page on the web that nobody has opened yet it is 0. */
  charCount?: number
  /** Where the whole book has said it already. */
  number?: number | null | undefined
}

/**
 * The number by which readers of a book know the chapter at a place: the one in its title, which title pages and prologues
 * lack. Chapters are counted where titles say nothing, and where each part of a book begins anew.
 */
export function chapterNumbers(chapters: readonly PlacedChapter[]): (ordinal: number) => number | null {
  const isSaid = chapters.every(({ number }) => number !== undefined)
  const numbers = isSaid ? chapters.map(({ number }) => number ?? null) : readNumbers(chapters)
  const known = new Map(chapters.map(({ ordinal }, at) => [ordinal, numbers[at]!]))
  return (ordinal) => {
    const own = known.get(ordinal)
    if (own !== undefined) return own
    // A chapter that nobody has read is counted on from the one before it.
    const isCounted = (chapter: PlacedChapter) => known.get(chapter.ordinal) !== null
    const near =
      chapters.findLast((one) => one.ordinal < ordinal && isCounted(one)) ?? chapters.find(isCounted)
    if (!near) return ordinal + 1 - chapters.filter((one) => one.ordinal < ordinal).length
    const number = known.get(near.ordinal)! + ordinal - near.ordinal
    return number > 0 ? number : null
  }
}

/** Without its title page and whatever else stands around the story: whoever has the book on a shelf counts none of it. */
export function chaptersAmong<Entry extends PlacedChapter>(entries: readonly Entry[]): Entry[] {
  const numberOf = chapterNumbers(entries)
  return entries.filter(
    ({ ordinal, title }) => numberOf(ordinal) !== null || isNumberedTitle(title) || isPrologue(title),
  )
}

/** In front of the story, a shorter page names the book, or whom it is for. */
const LONG_PAGE = 200

function readNumbers(chapters: readonly PlacedChapter[]): (number | null)[] {
  // Behind "Chapter 1", the "1. Definitions" of an appendix counts something else.
  const said = new Set(chapters.map(({ title }) => isNumberedTitle(title) && numberInTitle(title)))
  const told = chapters.map(({ title }) => {
    const number = numberInTitle(title)
    return number !== null && said.has(number) && !isNumberedTitle(title) ? null : number
  })
  const numbers = told.filter((number) => number !== null)
  // "Seven" may be a name among others. "Chapter 7" is none, nor is "7. The Lamp" behind "6. The Pier", however many other
  // pages a book has.
  const isTold =
    chapters.filter(({ title }) => isNumberedTitle(title)).length > 1 ||
    (numbers.length > 2 && numbers.every((number, at) => number === numbers[0]! + at)) ||
    (numbers.length > 0 && 2 * numbers.length >= chapters.length)
  if (!isTold) {
    const begin = chapters.findIndex(({ charCount }) => (charCount || LONG_PAGE) >= LONG_PAGE)
    return countChapters(chapters, ({ title }, at) => at >= begin && !isBesideChapters(title))
  }
  const seen = new Set<number>()
  // Long serials count one twice now and then: the second is known by its title alone.
  const once = told.map((number) => (number === null || seen.has(number) ? null : (seen.add(number), number)))
  const first = Math.min(...numbers)
  const beginsAnew =
    seen.size < numbers.length &&
    numbers.some((number, at) => number === first && at > 0 && numbers[at - 1]! > first)
  return beginsAnew ? countChapters(chapters, (_, at) => told[at] !== null, numbers[0]) : once
}

/** By their places. Those that were never read are taken for chapters. */
function countChapters(
  chapters: readonly PlacedChapter[],
  isChapter: (chapter: PlacedChapter, at: number) => boolean,
  firstNumber?: number,
): (number | null)[] {
  let before = 0
  let offset: number | undefined
  return chapters.map((chapter, at) => {
    if (!isChapter(chapter, at)) {
      before++
      return null
    }
    const number = chapter.ordinal + 1 - before
    offset ??= firstNumber === undefined ? 0 : firstNumber - number
    return number + offset
  })
}

/** Finds the place, from 1, of a chapter that somebody names by its number or its title. */
export function findPlaces(
  chapters: readonly PlacedChapter[],
): (chapter: number | string) => number | undefined {
  const numberOf = chapterNumbers(chapters)
  const places = new Map<number | string, number>()
  for (const { ordinal, title } of chapters.toReversed()) {
    places.set(lettersOf(title), ordinal + 1)
    const number = numberOf(ordinal)
    if (number !== null) places.set(number, ordinal + 1)
  }
  return (chapter) =>
    typeof chapter === 'number'
      ? places.get(chapter)
      : (places.get(lettersOf(chapter)) ?? places.get(numberWanted(chapter) ?? ''))
}

/** A report is stored with the places of chapters. Whoever writes on at it sees the names that its book has for them. */
export function withChapterNames(analysis: ResearchAnalysis, chapters: readonly PlacedChapter[]) {
  const numberOf = chapterNumbers(chapters)
  const titles = new Map(chapters.map(({ ordinal, title }) => [ordinal, title]))
  const nameOf = (place: number) => numberOf(place - 1) ?? titles.get(place - 1) ?? place
  const { promises, rhythm, ...others } = analysis
  return {
    ...others,
    ...(promises && {
      promises: promises.map(({ setup, payoff, ...promise }) => ({
        ...promise,
        setup: nameOf(setup),
        ...(payoff !== undefined && { payoff: nameOf(payoff) }),
      })),
    }),
    ...(rhythm && {
      rhythm: rhythm.map(({ chapter, ...turn }) => ({
        ...turn,
        ...(chapter !== undefined && { chapter: nameOf(chapter) }),
      })),
    }),
  }
}
