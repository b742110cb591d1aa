import { $getSelection, $isRangeSelection, $isTextNode, type EditorState } from 'lexical'
import { $selectionBetween, $textSpans } from '../place/text-range.ts'

/** The words between which an author is writing. */
export interface CaretWords {
  before: string
  after: string
}

const REACH = 20

export function readCaretWords(state: EditorState): CaretWords | undefined {
  return state.read(() => {
    const selection = $getSelection()
    if (!$isRangeSelection(selection) || !selection.isCollapsed()) return undefined
    const { anchor } = selection
    const node = anchor.getNode()
    if (!$isTextNode(node)) return undefined
    const text = node.getTextContent()
    return {
      before: text.slice(Math.max(0, anchor.offset - REACH), anchor.offset),
      after: text.slice(anchor.offset, anchor.offset + REACH),
    }
  })
}

/**
 * Brings the caret back to its words when they have come to stand in another paragraph. Whoever parts or joins
 * paragraphs deletes words and writes them again, and the caret would stay behind.
 */
export function $followCaretWords({ before, after }: CaretWords): void {
  const selection = $getSelection()
  if (!$isRangeSelection(selection) || !selection.isCollapsed()) return
  const paragraph = selection.anchor.getNode().getTopLevelElement()?.getTextContent() ?? ''
  if ([before, after].some((words) => words !== '' && paragraph.includes(words))) return
  const spans = [...$textSpans()]
  const text = spans.map(({ node }) => node.getTextContent()).join('')
  const placeOf = (words: string) => {
    const at = text.indexOf(words)
    return words === '' || text.includes(words, at + 1) ? -1 : at
  }
  const start = before === '' ? -1 : Math.max(placeOf(before + after), placeOf(before))
  const place =
    start >= 0
      ? $selectionBetween(spans, start, start + before.length)?.focus
      : $selectionBetween(spans, placeOf(after), placeOf(after) + after.length)?.anchor
  if (!place) return
  selection.anchor.set(place.key, place.offset, place.type)
  selection.focus.set(place.key, place.offset, place.type)
}
