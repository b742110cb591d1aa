/** A text on the page, with its place in all the texts of the prose joined without anything between them. */
interface RenderedSpan {
  node: Text
  start: number
  end: number
}

export function collectTextSpans(root: Node): RenderedSpan[] {
  const spans: RenderedSpan[] = []
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  let start = 0
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    const end = start + node.data.length
    spans.push({ node, start, end })
    start = end
  }
  return spans
}

export const joinSpans = (spans: readonly RenderedSpan[]): string =>
  spans.map(({ node }) => node.data).join('')

/** The first span that ends behind an offset; spans are in order, so halving finds it. */
function spanBehind(spans: readonly RenderedSpan[], offset: number): RenderedSpan | undefined {
  let low = 0
  let high = spans.length
  while (low < high) {
    const middle = (low + high) >> 1
    if ((spans[middle]?.end ?? 0) > offset) high = middle
    else low = middle + 1
  }
  return spans[low]
}

/** The stretch of the page between two offsets; undefined where one of them is outside the text. */
export function domRange(spans: readonly RenderedSpan[], start: number, end: number): Range | undefined {
  const first = spanBehind(spans, start)
  const last = spanBehind(spans, end - 1)
  if (!first || !last || start < 0 || end < 1) return undefined
  const range = document.createRange()
  range.setStart(first.node, start - first.start)
  range.setEnd(last.node, end - last.start)
  return range
}

/** Every place where one of the texts stands, also where it overlaps itself. */
export function computeMentionOccurrences<Mention extends { text: string }>(
  root: Node,
  mentions: readonly Mention[],
): { data: Mention; range: Range }[] {
  const spans = collectTextSpans(root)
  const text = joinSpans(spans)
  const occurrences: { data: Mention; range: Range }[] = []
  for (const data of mentions) {
    if (data.text === '') continue
    for (let at = text.indexOf(data.text); at >= 0; at = text.indexOf(data.text, at + 1)) {
      const range = domRange(spans, at, at + data.text.length)
      if (range) occurrences.push({ data, range })
    }
  }
  return occurrences
}
