import { $getRoot, $getSelection, $isRangeSelection, $isTextNode, type EditorState } from 'lexical'
import { placeIn, proseOf } from '../../../shared/document/index.ts'
import { $selectionAt } from '../place/prose-selection.ts'

/** The words between which an author is writing. */
export interface CaretWords {
  before: string
  after: string
  /** Then the caret stays behind them. Else it goes on to the end of what others have written there. */
  isTyping?: boolean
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
export function $followCaretWords({ before, after, isTyping = false }: CaretWords): void {
  const selection = $getSelection()
  if (!$isRangeSelection(selection) || !selection.isCollapsed()) return
  const { anchor, focus } = selection
  const paragraph = anchor.getNode().getTopLevelElement()?.getTextContent() ?? ''
  if ([before, after].some((words) => words !== '' && paragraph.includes(words))) {
    if (!isTyping || before === '' || anchor.type !== 'text') return
    const typed = anchor
      .getNode()
      .getTextContent()
      .lastIndexOf(before, anchor.offset - before.length)
    if (typed < 0) return
    for (const point of [anchor, focus]) point.set(anchor.key, typed + before.length, 'text')
    return
  }
  const prose = proseOf($getRoot().getTextContent())
  const placeOf = (words: string) => {
    const at = prose.indexOf(words)
    return words === '' || prose.includes(words, at + 1) ? -1 : at
  }
  const start = before === '' ? -1 : Math.max(placeOf(before + after), placeOf(before))
  const caret = start >= 0 ? start + before.length : placeOf(after)
  const place = caret >= 0 ? $selectionAt(placeIn(prose, caret)) : undefined
  if (!place) return
  selection.anchor.set(place.anchor.key, place.anchor.offset, place.anchor.type)
  selection.focus.set(place.focus.key, place.focus.offset, place.focus.type)
}
