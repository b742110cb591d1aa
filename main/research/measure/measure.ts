/*
 * Turns the units that were read into the statistics of a report, then cuts the report down to
 * what these bear out. Each unit becomes one chapter row, while a single name counter and a single
 * word counter serve them all. Counts per chapter go by the place of a unit in the material;
 * reconcileReportStructure goes by ordinals instead, and needs the statistics that were measured
 * for the same analysis.
 */
import type { ResearchAnalysis, ResearchReportStatistics } from '../../../shared/research/index.ts'
import { type Language, splitSentences } from '../../../shared/text/index.ts'
import { joinWrappedLines } from '../../novel/manuscripts/index.ts'
import type { ReadUnit } from './material.ts'
import { createNameCounter } from './named.ts'
import { fingerprint, paragraphForm, paragraphsOf, proseLength } from './paragraphs.ts'
import { share } from './quotations.ts'
import { createWordCounter } from './words.ts'

const MOST_WORDS = 48

type Named = Pick<ResearchAnalysis, 'cast' | 'terms'> & Pick<ResearchReportStatistics, 'quotes'>

/** Counts what can be counted in all that was read. Takes seconds for a long book: never on the main loop. */
export function measureResearchReport(
  read: readonly ReadUnit[],
  language: Language,
  { quotes, ...named }: Named,
): ResearchReportStatistics {
  // This has to come before any counting, since paragraphsOf takes each line break for the end of
  // a paragraph.
  const material = withWholeParagraphs(read)
  const names = createNameCounter(named, material.length)
  const countWords = createWordCounter(language)
  const words = material.map(({ passages }) => countWords(passages))
  const chapters = material.map(({ passages, ...unit }, at) => {
    const paragraphs = paragraphsOf(passages)
    const characters = paragraphs.reduce((sum, paragraph) => sum + proseLength(paragraph), 0)
    names.count(at, paragraphs, characters)
    const rows = fingerprint(paragraphs)
    const firstSpoken = rows.dialogue.findIndex((spoken) => spoken > 0)
    // Without speech firstSpoken is -1 and this sum means nothing; firstDialogueAt is then left
    // out below. Rows of 30, 10 and 60 characters with the first speech in the third give 40 of
    // 100, so 0.4.
    const before = rows.paragraphs.slice(0, firstSpoken).reduce((sum, length) => sum + length, 0)
    const [first] = paragraphs
    return {
      ...unit,
      characters,
      sentenceMedian: medianOf(
        passages.flatMap((passage) => splitSentences(passage).map(({ text }) => proseLength(text))),
      ),
      ...rows,
      ...(first !== undefined && {
        opening: paragraphForm(first, 'start'),
        closing: paragraphForm(paragraphs.at(-1)!, 'end'),
      }),
      ...(firstSpoken >= 0 && { firstDialogueAt: share(before, characters) }),
    }
  })
  return {
    method: 'word-segments-v2',
    chapters,
    words: mostFrequent(words, language),
    ...names.result(),
    ...(quotes && quotes.length > 0 && { quotes }),
  }
}

/** Plain text may have a line break wherever a printed line once ended. */
function withWholeParagraphs(material: readonly ReadUnit[]): ReadUnit[] {
  // The passages of all units are joined as one list and handed back by one iterator, so both
  // walks must keep the same order, with one text for each passage.
  const whole = joinWrappedLines(material.flatMap(({ passages }) => passages)).values()
  return material.map((unit) => ({
    ...unit,
    passages: unit.passages.map((passage) => whole.next().value ?? passage),
  }))
}

function medianOf(lengths: readonly number[]): number {
  const sorted = lengths.filter((length) => length > 0).sort((one, other) => one - other)
  const middle = sorted.length / 2
  // For 3, 5, 9 and 11 these are the places 1 and 2, which gives 7; for 3, 5 and 9 both are place
  // 1, which gives 5. Without any length both fall back to 0.
  return ((sorted[Math.ceil(middle) - 1] ?? 0) + (sorted[Math.floor(middle)] ?? 0)) / 2
}

/** The words that come more than once. */
function mostFrequent(
  units: readonly ReadonlyMap<string, number>[],
  language: Language,
): ResearchReportStatistics['words'] {
  const totals = new Map<string, number>()
  for (const unit of units)
    for (const [word, count] of unit) totals.set(word, (totals.get(word) ?? 0) + count)
  const { compare } = new Intl.Collator(language)
  // Among equal counts the collator decides which words come before the cut. Units without a word
  // get a 0, so that chapterCounts stays in step with the chapters.
  return [...totals]
    .filter(([, count]) => count > 1)
    .sort(([one, oneCount], [other, otherCount]) => otherCount - oneCount || compare(one, other))
    .slice(0, MOST_WORDS)
    .map(([text, count]) => ({ text, count, chapterCounts: units.map((unit) => unit.get(text) ?? 0) }))
}

/** What a report says of people, terms, promises and turns, without those of which nothing was read. */
export function reconcileReportStructure(
  analysis: ResearchAnalysis,
  { chapters, entities = [] }: ResearchReportStatistics,
): ResearchAnalysis {
  // Reports number chapters from 1: the ordinals 0 and 2 give 1 and 3.
  const read = new Set(chapters.map(({ ordinal }) => ordinal + 1))
  const isMeasured = (kind: 'cast' | 'term', name: string) =>
    entities.some((entity) => entity.kind === kind && entity.name === name)
  // A list of cast, terms or promises that ends up empty loses its key. A beat of the rhythm stays
  // even when its chapter was not read, and loses only the number.
  const { cast = [], terms = [], promises = [], rhythm, ...others } = analysis
  return {
    ...others,
    ...some(
      'cast',
      cast.filter(({ name }) => isMeasured('cast', name)),
    ),
    ...some(
      'terms',
      terms.filter(({ term }) => isMeasured('term', term)),
    ),
    ...some(
      'promises',
      promises.filter(({ setup, payoff }) => read.has(setup) && (payoff === undefined || read.has(payoff))),
    ),
    ...(rhythm && {
      rhythm: rhythm.map(({ chapter, ...beat }) =>
        chapter !== undefined && read.has(chapter) ? { ...beat, chapter } : beat,
      ),
    }),
  }
}

const some = <Key extends string, Item>(key: Key, items: Item[]) =>
  (items.length > 0 ? { [key]: items } : {}) as { [Name in Key]?: Item[] }
