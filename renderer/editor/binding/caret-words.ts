import { $getRoot, $getSelection, $isRangeSelection, $isTextNode, type EditorState } from 'lexical'
import { placeIn, proseOf } from '../../../shared/document/index.ts'
import { $selectionAt } from '../place/prose-selection.ts'

/** The words between which an author is writing. */
export interface CaretWords {
  before: string
  after: string
  /** Somebody is in the middle of a sentence: what others write at its end must not come between its letters. */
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
  const { anchor } = selection
  const isBehindThem = anchor.getNode().getTextContent().slice(0, anchor.offset).endsWith(before)
  const paragraph = anchor.getNode().getTopLevelElement()?.getTextContent() ?? ''
  const isNear = [before, after].some((words) => words !== '' && paragraph.includes(words))
  if (isNear && (isBehindThem || !isTyping)) return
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
