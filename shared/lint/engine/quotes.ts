import { cutText } from '../../text/index.ts'

export interface QuoteSpan {
  /** At the opening mark. */
  start: number
  /** Behind the closing one. */
  end: number
}

/**
 * Marks that say nothing about whether they open or close, or that are apostrophes, too. They are paired within a line: one
 * that was left open would turn speech and narration around to the end of the chapter. Between single straight marks, speech
 * ends with a mark of its own: 'Yes,' she said.
 */
const IN_LINE =
  /"[^"\n]*"|[‘‚][^‘‚\n]*?[’‘](?!\p{L})|(?<![\p{L}\p{N}])'(?=[^\s'])(?:[^'\n]|(?<=\p{L})'(?=\p{L}))*(?<=\p{P})'(?!\p{L})/gu
/** In Sweden and Finland, speech ends with the mark with which it begins. */
const TWICE = { '”': /”[^”\n]*”/g, '»': /»[^»\n]*»/g }

/** Everything between quotation marks, by its beginning. Spans of different marks may lie in each other. */
export function findQuoteSpans(text: string): QuoteSpan[] {
  const lines = [IN_LINE]
  if (!/[“„]/.test(text)) lines.push(TWICE['”'])
  if (!text.includes('«')) lines.push(TWICE['»'])
  const inLines = lines.flatMap((marks) =>
    Array.from(text.matchAll(marks), ({ index, 0: { length } }) => ({ start: index, end: index + length })),
  )
  const pairs = [
    ...pairMarks(text, /[「」]/g, (mark) => mark === '「'),
    ...pairMarks(text, /[『』]/g, (mark) => mark === '『'),
    // “ ends what „ has begun, and begins speech in other languages.
    ...pairMarks(text, /[„“”]/g, (mark, open) => mark === '„' || (mark === '“' && open !== '„')),
    ...pairMarks(text, /[«»]/g, pointedOpening(text, '«', '»')),
    ...pairMarks(text, /[‹›]/g, pointedOpening(text, '‹', '›')),
  ]
  return [...inLines, ...pairs].sort((one, other) => one.start - other.start)
}

/** Speech may run over several paragraphs, each of which begins with its opening mark again. */
function pairMarks(
  text: string,
  marks: RegExp,
  opens: (mark: string, open: string | undefined) => boolean,
): QuoteSpan[] {
  const spans: QuoteSpan[] = []
  let open: { mark: string; at: number } | undefined
  for (const { 0: mark, index } of text.matchAll(marks)) {
    if (!opens(mark, open?.mark)) {
      if (open) spans.push({ start: open.at, end: index + 1 })
      open = undefined
    } else if (open?.mark !== mark) open = { mark, at: index }
  }
  return spans
}

/** «So» in French and Russian, »so« in German and Danish: the one that opens stands before a word, behind a blank. */
function pointedOpening(text: string, left: string, right: string): (mark: string) => boolean {
  const beginnings = (mark: string) =>
    text.match(new RegExp(`(?<![^\\s(—–-])${mark}\\s?[\\p{L}\\p{N}…]`, 'gu'))?.length ?? 0
  const opening = beginnings(right) > beginnings(left) ? right : left
  return (mark) => mark === opening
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
