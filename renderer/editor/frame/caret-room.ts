import { COLLABORATION_TAG, type LexicalEditor } from 'lexical'
import { PROSE_SCROLL_CLASS } from './use-footer-drawer.ts'

/** The footer comes out over the last 56 pixels, and a line is free above it. */
const ROOM_PX = 80

/** Keeps free what lies below the line that is written: by itself the editor brings it only just into sight. */
export function registerCaretRoom(editor: LexicalEditor): () => void {
  return editor.registerUpdateListener(({ dirtyElements, tags }) => {
    if (dirtyElements.size === 0 || tags.has(COLLABORATION_TAG)) return
    const scroller = editor.getRootElement()?.closest(`.${PROSE_SCROLL_CLASS}`)
    const bottom = caretBottom()
    if (!scroller || bottom === undefined) return
    const missing = bottom + ROOM_PX - scroller.getBoundingClientRect().bottom
    if (missing > 0) scroller.scrollTop += missing
  })
}

function caretBottom(): number | undefined {
  const selection = getSelection()
  if (!selection?.isCollapsed || selection.rangeCount === 0) return undefined
  const { bottom } = selection.getRangeAt(0).getBoundingClientRect()
  // A caret in an empty line has no place of its own.
  if (bottom !== 0 || !(selection.anchorNode instanceof Element)) return bottom
  return selection.anchorNode.getBoundingClientRect().bottom
}
