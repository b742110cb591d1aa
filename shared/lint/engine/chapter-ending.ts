import { splitSentences, type TextSpan } from '../../text/index.ts'
import { EVENT_VERBS, isSentimentalClosingSentence } from './chinese.ts'
import { findQuoteSpans } from './quotes.ts'

/** What the last sentences of a Chinese chapter do. */
export interface ChapterEndingShape {
  tailChars: number
  hasDialogue: boolean
  hasAction: boolean
  hasSentimentalFormula: boolean
  /** Nobody speaks, and nothing happens. */
  isFlat: boolean
}

/** What can be said in any language. */
export interface StructuralChapterEnding {
  mode: 'structural'
  tailChars: number
  hasQuotation: boolean
}

/** The closing sentences are those that hold this much together. */
const ENDING_MIN_TAIL_CHARS = 80
const ENDING_MAX_TAIL_CHARS = 200

const isSpeechIn = (text: string, start: number, end: number): boolean =>
  findQuoteSpans(text).some((quote) => quote.start < end && quote.end > start)

export const chapterSentences = (fullText: string): TextSpan[] => splitSentences(fullText)

/** Null for a chapter without words. */
export function analyzeChapterEnding(fullText: string): ChapterEndingShape | null {
  const sentences = chapterSentences(fullText)
  let from = sentences.length
  let tailChars = 0
  while (from > 0 && tailChars < ENDING_MIN_TAIL_CHARS) tailChars += sentences[--from]!.text.length
  const tail = sentences.slice(from)
  const [first, last] = [tail[0], tail.at(-1)]
  if (!first || !last) return null
  const words = tail.map(({ text }) => text).join('')
  const hasDialogue = isSpeechIn(fullText, first.start, last.end)
  const hasAction = EVENT_VERBS.some((verb) => words.includes(verb))
  return {
    tailChars,
    hasDialogue,
    hasAction,
    hasSentimentalFormula: tail.some(({ text }) => isSentimentalClosingSentence(text)),
    isFlat: !hasDialogue && !hasAction,
  }
}

/** Null for a chapter without words. */
export function analyzeStructuralChapterEnding(fullText: string): StructuralChapterEnding | null {
  const end = fullText.trimEnd().length
  if (end === 0) return null
  const start = Math.max(0, end - ENDING_MAX_TAIL_CHARS)
  return { mode: 'structural', tailChars: end - start, hasQuotation: isSpeechIn(fullText, start, end) }
}
