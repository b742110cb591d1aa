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

/** Many languages begin speech with a dash in a line of its own, and set what the narrator says in between apart likewise. */
const DASHED_LINE = /^[^\S\n]*([-–—])(?!\1)[^\n]*/gmu
const DASHES: Readonly<Record<string, RegExp>> = { '-': / - /g, '–': /–/g, '—': /—/g }

/** Everything that is spoken, in its order. Speech within speech is part of it. */
export function findSpeech(text: string): QuoteSpan[] {
  const merged: QuoteSpan[] = []
  for (const { start, end } of [...findQuoteSpans(text), ...dashedSpeech(text)].sort(
    (one, other) => one.start - other.start,
  )) {
    const last = merged.at(-1)
    if (last && start <= last.end) last.end = Math.max(last.end, end)
    else merged.push({ start, end })
  }
  return merged
}

function* dashedSpeech(text: string): Generator<QuoteSpan> {
  for (const { 0: line, 1: dash, index } of text.matchAll(DASHED_LINE)) {
    const first = line.indexOf(dash!) + 1
    const turns = Array.from(line.slice(first).matchAll(DASHES[dash!]!), (turn) => first + turn.index)
    const edges = [first - 1, ...turns, line.length]
    // A line of dashes alone parts two scenes.
    if (!/\p{L}/u.test(line)) continue
    for (let at = 0; at + 1 < edges.length; at += 2)
      yield { start: index + edges[at]!, end: index + edges[at + 1]! }
  }
}

const ELLIPSIS = '…'

/** The words of a range, cut when they are many. */
export function buildExcerpt(text: string, start: number, end: number, maxChars = 40): string {
  const words = text.slice(Math.max(0, start), Math.max(0, end))
  return words.length <= maxChars ? words : cutText(words, maxChars) + ELLIPSIS
}
