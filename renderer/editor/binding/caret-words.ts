import { $getRoot, $getSelection, $isRangeSelection, $isTextNode, type EditorState } from 'lexical'
import { placeIn, proseOf } from '../../../shared/document/index.ts'
import { $selectionAt } from '../place/prose-selection.ts'

/** The words between which an author is writing. */
export interface CaretWords {
  before: string
  after: string
  /** What the chapter said then. */
  readProse: () => string
}

const REACH = 20
/** What is shorter stands in many places. */
const SHORTEST = 3

const $readProse = () => proseOf($getRoot().getTextContent())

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
      readProse: () => state.read($readProse),
    }
  })
}

/**
 * Brings the caret back to its words when they have come to stand in another paragraph. Whoever parts or joins
 * paragraphs deletes words and writes them again, and the caret would stay behind.
 */
export function $followCaretWords({ before, after, readProse }: CaretWords): void {
  const selection = $getSelection()
  if (!$isRangeSelection(selection) || !selection.isCollapsed()) return
  const paragraph = selection.anchor.getNode().getTopLevelElement()?.getTextContent() ?? ''
  if ([before, after].some((words) => words !== '' && paragraph.includes(words))) return
  const [known, prose] = [readProse(), $readProse()]
  // Others may have deleted the first words before the caret, and left those that they hadn't seen.
  const endings = Array.from({ length: before.length }, (_, cut) => before.slice(cut))
  const candidates = [before + after, before, after, ...endings.filter(({ length }) => length >= SHORTEST)]
  // The same letters may have stood elsewhere before: those are none of the caret's.
  const words = candidates.find((each) => findOnce(known, each) >= 0 && findOnce(prose, each) >= 0)
  if (words === undefined) return
  const caret = findOnce(prose, words) + (words === after ? 0 : Math.min(words.length, before.length))
  const place = $selectionAt(placeIn(prose, caret))
  if (!place) return
  selection.anchor.set(place.anchor.key, place.anchor.offset, place.anchor.type)
  selection.focus.set(place.focus.key, place.focus.offset, place.focus.type)
}

/** Where words stand; -1 where they stand nowhere or in several places. */
function findOnce(prose: string, words: string): number {
  const at = prose.indexOf(words)
  return words === '' || prose.includes(words, at + 1) ? -1 : at
}
