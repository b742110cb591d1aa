import type { LexicalEditor } from 'lexical'
import { PROSE_SCROLL_CLASS } from '../frame/use-footer-drawer.ts'

export const MAX_SEARCH_MATCHES = 1000
/** A match closer than this to an edge of the paper is brought to the middle. */
const REVEAL_MARGIN_PX = 80

interface SearchMatch {
  nodeKey: string
  start: number
  end: number
}

/** Where a text stands inside each of the given ones, without overlaps. */
export function collectMatchesFromTexts(
  nodes: Iterable<{ key: string; text: string }>,
  query: string,
): SearchMatch[] {
  const matches: SearchMatch[] = []
  if (query === '') return matches
  for (const { key, text } of nodes) {
    for (let start = text.indexOf(query); start >= 0; start = text.indexOf(query, start + query.length)) {
      matches.push({ nodeKey: key, start, end: start + query.length })
      if (matches.length === MAX_SEARCH_MATCHES) return matches
    }
  }
  return matches
}

export function matchDomRange(
  editor: LexicalEditor,
  { nodeKey, start, end }: SearchMatch,
): Range | undefined {
  let node: Node | null = editor.getElementByKey(nodeKey)
  while (node && !(node instanceof Text)) node = node.firstChild
  if (!node || node.data.length < end) return undefined
  const range = document.createRange()
  range.setStart(node, start)
  range.setEnd(node, end)
  return range
}

/** Scrolls only when the match is not in sight. */
export function revealMatch(editor: LexicalEditor, match: SearchMatch): void {
  const range = matchDomRange(editor, match)
  const scroller = editor.getRootElement()?.closest(`.${PROSE_SCROLL_CLASS}`)
  if (!range || !scroller) return
  const top = range.getBoundingClientRect().top - scroller.getBoundingClientRect().top
  if (top >= REVEAL_MARGIN_PX && top <= scroller.clientHeight - REVEAL_MARGIN_PX) return
  scroller.scrollBy({ top: top - scroller.clientHeight / 2, behavior: 'instant' })
}
