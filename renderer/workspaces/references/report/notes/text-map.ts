import { MAX_NOTE_QUOTE, type ReportPassage } from '../../../../../shared/research/index.ts'

// A note knows its passage by places in the text of its section, and by the very words. So this text must stay the same for as
// long as the report does: nothing that the program itself says stands in it, in whatever language or width.

export type NoteAnchor = Pick<ReportPassage, 'start' | 'end' | 'quote'>

interface TextSpan {
  node: Text
  start: number
  end: number
}

export interface TextMap {
  text: string
  spans: readonly TextSpan[]
}

const NO_WORDS = '.report-diagram, .report-callout-label, button, [data-report-ui]'

/** The words of a section as they stand on the page. */
export function textMap(root: Element): TextMap {
  const spans: TextSpan[] = []
  let text = ''
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT, (node) =>
    node instanceof Element
      ? node.matches(NO_WORDS)
        ? NodeFilter.FILTER_REJECT
        : NodeFilter.FILTER_SKIP
      : NodeFilter.FILTER_ACCEPT,
  )
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    const start = text.length
    text += node.data
    spans.push({ node, start, end: text.length })
  }
  return { text, spans }
}

/** The place of a point of the page; a point outside of the words means the next ones. */
export function offsetAt(spans: readonly TextSpan[], container: Node, offset: number): number {
  const own = spans.find(({ node }) => node === container)
  if (own) return own.start + offset
  const point = document.createRange()
  point.setStart(container, offset)
  const next = spans.find(({ node }) => point.comparePoint(node, node.length) >= 0)
  return next?.start ?? spans.at(-1)?.end ?? 0
}

/** Undefined where nothing is selected, or more than a note can hold. */
export function selectionAnchor(map: TextMap, range: Range): NoteAnchor | undefined {
  const from = offsetAt(map.spans, range.startContainer, range.startOffset)
  const to = offsetAt(map.spans, range.endContainer, range.endOffset)
  const selected = map.text.slice(from, to)
  const quote = selected.trim()
  if (quote === '' || quote.length > MAX_NOTE_QUOTE) return undefined
  const start = from + selected.length - selected.trimStart().length
  return { start, end: start + quote.length, quote }
}

/** Where a passage stands now; undefined when other words do. */
export function noteRange({ text, spans }: TextMap, { start, end, quote }: NoteAnchor): Range | undefined {
  if (text.slice(start, end) !== quote) return undefined
  const first = spans[firstWhere(spans, (span) => span.end > start)]
  const last = spans[firstWhere(spans, (span) => span.end >= end)]
  if (!first || !last) return undefined
  const range = document.createRange()
  range.setStart(first.node, start - first.start)
  range.setEnd(last.node, end - last.start)
  return range
}

/** Of places in their order, the first one that is far enough. */
function firstWhere(spans: readonly TextSpan[], isFarEnough: (span: TextSpan) => boolean): number {
  let [low, high] = [0, spans.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (isFarEnough(spans[middle]!)) high = middle
    else low = middle + 1
  }
  return low
}

const BLOCKS = 'p, li, h3, h4, td, th, pre'

/** A passage as an author would copy it: each paragraph on lines of its own. */
export function wordsOfPassage({ spans }: TextMap, { start, end }: NoteAnchor): string {
  let words = ''
  let block: Element | null | undefined
  for (const { node, start: from, end: to } of spans) {
    if (to <= start || from >= end) continue
    const part = node.data.slice(Math.max(0, start - from), end - from)
    const next = node.parentElement?.closest(BLOCKS)
    if (words.trim() !== '' && next !== block && part.trim() !== '') words = `${words.trimEnd()}\n\n`
    if (part.trim() !== '') block = next
    words += part
  }
  return words.trim()
}

/** The words of the section in which an element stands. */
export const bodyOf = (element: Element | null | undefined): HTMLElement | null | undefined =>
  element?.querySelector<HTMLElement>('.report-markdown-body')
