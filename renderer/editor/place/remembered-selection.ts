import { $getRoot, type RangeSelection } from 'lexical'
import { offsetIn, placeIn, proseOf, type ProsePlace } from '../../../shared/document/index.ts'
import { placeBetweenWords } from '../../../shared/text/index.ts'
import { type ProsePassage, $selectionAt } from './prose-selection.ts'

/** Remembers a selection beyond the moment. */
export interface SelectionToken extends ProsePassage {
  chapterId: string
}

const CONTEXT_CHARACTERS = 500
/** Enough to know a passage by, where something has changed further off. */
const NEAR_CHARACTERS = 30

export interface ContextWindow {
  beforeContext: string
  afterContext: string
}

/** What stands around a passage. Its place tells apart passages that read alike. */
export function buildContextWindow(prose: string, text: string, place?: ProsePlace): ContextWindow {
  const start = findPassage(prose, text, place)
  const before = (place: number) => prose.slice(placeBetweenWords(prose, place - CONTEXT_CHARACTERS), place)
  if (start < 0) return { beforeContext: before(prose.length), afterContext: '' }
  const end = start + text.length
  return {
    beforeContext: before(start),
    afterContext: prose.slice(end, placeBetweenWords(prose, end + CONTEXT_CHARACTERS)),
  }
}

/**
 * Where a passage stands by now, as its surroundings tell: the same words may stand elsewhere, and in its old place after
 * something was written above. Undefined where nobody can say.
 */
export function findPassageAgain(
  prose: string,
  { text, place }: ProsePassage,
  { beforeContext, afterContext }: ContextWindow,
): ProsePassage | undefined {
  const starts: number[] = []
  for (let at = prose.indexOf(text); text && at >= 0; at = prose.indexOf(text, at + 1)) starts.push(at)
  const isBehind = (start: number, length: number) =>
    prose.slice(0, start).endsWith(beforeContext.slice(-length))
  const isBefore = (start: number, length: number) =>
    prose.startsWith(afterContext.slice(0, length), start + text.length)
  const alike = (length: number) => starts.filter((at) => isBehind(at, length) && isBefore(at, length))
  const [only] = starts
  if (only !== undefined && starts.length === 1) {
    // It can be another one that read alike, while the author has changed this one.
    const isIt = isBehind(only, NEAR_CHARACTERS) || isBefore(only, NEAR_CHARACTERS)
    return isIt ? passageAt(prose, text, only) : undefined
  }
  const whole = alike(CONTEXT_CHARACTERS)
  const near = whole.length > 0 ? whole : alike(NEAR_CHARACTERS)
  const start = near.length > 1 ? whole.find((at) => at === startOf(prose, place)) : near[0]
  return start === undefined ? undefined : passageAt(prose, text, start)
}

const passageAt = (prose: string, text: string, start: number): ProsePassage => ({
  text,
  place: placeIn(prose, start, start + text.length),
})

/**
 * Finds the passage that an author selected some time ago. Where the chapter has changed since, its text alone decides,
 * and only if it stands there once.
 */
export function $resolveProseSelection(text: string, place?: ProsePlace): RangeSelection | undefined {
  const prose = proseOf($getRoot().getTextContent())
  const start = findPassage(prose, text, place)
  const isClear = start === startOf(prose, place) || !prose.includes(text, start + 1)
  if (start < 0 || !isClear) return undefined
  return $selectionAt(placeIn(prose, start, start + text.length))
}

/** Where the passage begins: at its place if it still stands there, else where the same words come first. */
export function findPassage(prose: string, text: string, place: ProsePlace | undefined): number {
  if (text === '') return -1
  const start = startOf(prose, place)
  return start !== undefined && prose.startsWith(text, start) ? start : prose.indexOf(text)
}

const startOf = (prose: string, place: ProsePlace | undefined) => place && offsetIn(prose, place)
