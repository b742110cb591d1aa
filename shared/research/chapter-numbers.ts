import { isNumberedTitle, numberInTitle } from '../novel/chapter-number.ts'
import type { ResearchAnalysis } from './analysis.ts'

interface PlacedChapter {
  /** Its place in the file, from 0. A title page has one, too. */
  ordinal: number
  title: string
}

/**
 * The number by which readers of a book know the chapter at a place: the one in its title, which what stands in front of the
 * story lacks. The place counts where titles say nothing, and from the first chapter on where each part begins anew.
 */
export function chapterNumbers(chapters: readonly PlacedChapter[]): (ordinal: number) => number | null {
  const numbers = chapters.map(({ title }) => numberInTitle(title))
  const told = numbers.filter((number) => number !== null)
  // "Seven" may be a name among others. "Chapter 7" is none, however many other pages a book has.
  const isCounted = chapters.filter(({ title }) => isNumberedTitle(title)).length > 1
  if (told.length === 0 || (!isCounted && 2 * told.length < chapters.length)) return (ordinal) => ordinal + 1
  if (new Set(told).size < told.length) {
    const first = numbers.findIndex((number) => number !== null)
    const before = chapters[first]!.ordinal - numbers[first]!
    return (ordinal) => (ordinal > before ? ordinal - before : null)
  }
  const known = new Map(chapters.map(({ ordinal }, at) => [ordinal, numbers[at]!]))
  return (ordinal) => {
    if (known.has(ordinal)) return known.get(ordinal)!
    // A chapter that nobody has read is counted on from the one before it.
    const before = chapters.findLast((chapter) => chapter.ordinal < ordinal && known.get(chapter.ordinal))
    const near = before ?? chapters.find((chapter) => known.get(chapter.ordinal))!
    const number = known.get(near.ordinal)! + ordinal - near.ordinal
    return number > 0 ? number : null
  }
}

/** A report names chapters as readers do, and is stored with their places: both count from 1. What no chapter has is left out. */
export function withChapterPlaces(
  analysis: ResearchAnalysis,
  chapters: readonly PlacedChapter[],
): ResearchAnalysis {
  const numberOf = chapterNumbers(chapters)
  const places = new Map(chapters.map(({ ordinal }) => [numberOf(ordinal), ordinal + 1]))
  const { promises, rhythm, ...others } = analysis
  return {
    ...others,
    ...(promises && {
      promises: promises.flatMap(({ setup, payoff, ...promise }) => {
        const [from, to] = [places.get(setup), payoff === undefined ? undefined : places.get(payoff)]
        if (from === undefined || (payoff !== undefined && to === undefined)) return []
        return { ...promise, setup: from, ...(to !== undefined && { payoff: to }) }
      }),
    }),
    ...(rhythm && {
      rhythm: rhythm.map(({ chapter, ...turn }) => {
        const place = chapter === undefined ? undefined : places.get(chapter)
        return { ...turn, ...(place !== undefined && { chapter: place }) }
      }),
    }),
  }
}
