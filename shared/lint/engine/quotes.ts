import { cutText } from '../../text/index.ts'

export interface QuoteSpan {
  /** At the opening mark. */
  start: number
  /** Behind the closing one. */
  end: number
}

/** A speech may run over several paragraphs. */
const QUOTE_PAIRS = [
  ['“', '”'],
  ['「', '」'],
  ['『', '』'],
  ['«', '»'],
] as const

/**
 * Marks that say nothing about whether they open or close, or that are apostrophes, too. They are paired within a line: one
 * that was left open would turn speech and narration around to the end of the chapter.
 */
const QUOTE_IN_LINE = /"[^"\n]*"|‘[^‘\n]*?’(?!\p{L})/gu

/** Everything between quotation marks, by its beginning. Spans of different marks may lie in each other. */
export function findQuoteSpans(text: string): QuoteSpan[] {
  const spans = Array.from(text.matchAll(QUOTE_IN_LINE), ({ index, 0: { length } }) => ({
    start: index,
    end: index + length,
  }))
  for (const [opening, closing] of QUOTE_PAIRS) {
    for (let start = text.indexOf(opening); start >= 0;) {
      const closesAt = text.indexOf(closing, start + 1)
      if (closesAt < 0) break
      spans.push({ start, end: closesAt + 1 })
      start = text.indexOf(opening, closesAt + 1)
    }
  }
  return spans.sort((one, other) => one.start - other.start)
}

const ELLIPSIS = '…'

/** The words of a range, cut when they are many. */
export function buildExcerpt(text: string, start: number, end: number, maxChars = 40): string {
  const words = text.slice(Math.max(0, start), Math.max(0, end))
  return words.length <= maxChars ? words : cutText(words, maxChars) + ELLIPSIS
}
