import { $getRoot, type RangeSelection } from 'lexical'
import { offsetIn, placeIn, proseOf, type ProsePlace } from '../../../shared/document/index.ts'
import { type ProsePassage, $selectionAt } from './prose-selection.ts'

/** Remembers a selection beyond the moment. */
export interface SelectionToken extends ProsePassage {
  chapterId: string
}

const CONTEXT_CHARACTERS = 500

interface ContextWindow {
  beforeContext: string
  afterContext: string
}

/** What stands around a passage. Its place tells apart passages that read alike. */
export function buildContextWindow(prose: string, text: string, place?: ProsePlace): ContextWindow {
  const start = findPassage(prose, text, place)
  if (start < 0) return { beforeContext: prose.slice(-CONTEXT_CHARACTERS), afterContext: '' }
  const end = start + text.length
  return {
    beforeContext: prose.slice(Math.max(0, start - CONTEXT_CHARACTERS), start),
    afterContext: prose.slice(end, end + CONTEXT_CHARACTERS),
  }
}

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
function findPassage(prose: string, text: string, place: ProsePlace | undefined): number {
  if (text === '') return -1
  const start = startOf(prose, place)
  return start !== undefined && prose.startsWith(text, start) ? start : prose.indexOf(text)
}

const startOf = (prose: string, place: ProsePlace | undefined) => place && offsetIn(prose, place)
