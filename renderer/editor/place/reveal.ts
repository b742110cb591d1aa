import { $getRoot, type LexicalEditor } from 'lexical'
import { placeIn, proseOf, type ProsePlace } from '../../../shared/document/index.ts'
import { PROSE_SCROLL_CLASS } from '../frame/use-footer-drawer.ts'
import { rangeIn } from './painter.ts'
import { type EditorLine, $readLines } from './prose-lines.ts'

const REVEALED_CLASS = 'quillvane-mention-highlight'
const REVEALED_MS = 2400

/**
 * A mention stands where it was noted if its text is exactly there, else where that comes first. Notes count the units of
 * the chapter's plain text.
 */
function $findMention(text: string, textRangeStart = 0): EditorLine | undefined {
  const plainText = $getRoot().getTextContent()
  const prose = proseOf(plainText)
  const noted = proseOf(plainText.slice(0, Math.max(0, textRangeStart))).length
  const wanted = text.trim()
  const first = wanted === '' ? -1 : prose.indexOf(wanted)
  const { line } = placeIn(prose, first < 0 || prose.startsWith(wanted, noted) ? noted : first)
  return $readLines().find(({ index }) => index === line)
}

/** Which block of the chapter a mention stands in, counted from 0. */
export const $mentionBlockIndex = (text: string, textRangeStart?: number): number | undefined =>
  $findMention(text, textRangeStart)?.block.getTopLevelElement()?.getIndexWithinParent()

/** Shows the paragraph in which a mention stands. Answers false when there is nothing to show. */
export function locateMentionText(editor: LexicalEditor, text: string, textRangeStart?: number): boolean {
  const line = editor.getEditorState().read(() => $findMention(text, textRangeStart))
  const block = line && editor.getElementByKey(line.block.getKey())
  if (!block) return false
  const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches
  block.scrollIntoView({ block: 'center', behavior: isStill ? 'auto' : 'smooth' })
  block.classList.add(REVEALED_CLASS)
  setTimeout(() => block.classList.remove(REVEALED_CLASS), REVEALED_MS)
  return true
}

/** Words closer than this to an edge of the paper may lie under what floats there, and come to the middle. */
const MARGIN_PX = 100

/** Scrolls to words only when they are not in sight. */
export function revealWords(editor: LexicalEditor, { line: index, start, end }: ProsePlace): void {
  const line = editor.getEditorState().read(() => $readLines().find((other) => other.index === index))
  const words = line && rangeIn(editor, line, start, end)
  const scroller = editor.getRootElement()?.closest(`.${PROSE_SCROLL_CLASS}`)
  if (!words || !scroller) return
  const top = words.getBoundingClientRect().top - scroller.getBoundingClientRect().top
  if (top >= MARGIN_PX && top <= scroller.clientHeight - MARGIN_PX) return
  scroller.scrollBy({ top: top - scroller.clientHeight / 2, behavior: 'instant' })
}
