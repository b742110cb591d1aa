import { $getRoot, type LexicalEditor } from 'lexical'
import { useEffect, useState } from 'react'
import { partIn, proseOf, type ProsePlace } from '../../../shared/document/index.ts'
import { paintMark, rangeIn } from '../place/painter.ts'
import { $readLines } from '../place/prose-lines.ts'
import type { ProsePassage } from '../place/prose-selection.ts'
import { buildContextWindow, type ContextWindow, findPassageAgain } from '../place/remembered-selection.ts'

/** Less than this beneath a passage, and the layer would cover most of it. */
const ROOM_PX = 280

/**
 * Marks a passage while its author looks away from it, and answers where it stands in the window. What stood around it tells it
 * from others that read alike; without that it is what stands there now. Where it no longer can be found, the last place stays.
 */
export function usePassage(
  editor: LexicalEditor,
  passage: ProsePassage | undefined,
  around: ContextWindow | undefined,
): DOMRect | undefined {
  const [box, setBox] = useState<DOMRect>()
  useEffect(() => {
    const root = editor.getRootElement()
    if (!passage || !root) return undefined
    const text = editor.getEditorState().read(() => $getRoot().getTextContent())
    const known = around ?? buildContextWindow(proseOf(text), passage.text, passage.place)
    let place: ProsePlace | undefined
    const find = (now: string) => {
      place = findPassageAgain(proseOf(now), passage, known)?.place
    }
    const look = (at = place, otherwise?: Element | null) => {
      const found = at && editor.getEditorState().read(() => $boxOf(editor, at))
      const seen = found ?? otherwise?.getBoundingClientRect()
      if (seen) setBox(seen)
    }
    find(text)
    // Where its words are gone, their versions still need a place, or nobody could take or leave them.
    look(place ?? passage.place, root.children[passage.place.line] ?? root.lastElementChild)
    // The editor tells of a new text before its marks are painted.
    const stopFinding = editor.registerTextContentListener(find)
    const stopPainting = paintMark(editor, {
      name: 'quillvane-rewritten',
      priority: 2,
      where: (line) => (place ? partIn(place, line) : []),
    })
    // A change above the passage moves it, and every change of the lines changes the height of the prose.
    const resizing = new ResizeObserver(() => look())
    resizing.observe(root)
    return () => {
      resizing.disconnect()
      stopPainting()
      stopFinding()
      setBox(undefined)
    }
  }, [editor, passage, around])
  return box
}

/** Of a long passage only so much that a layer beneath it stays in the window. */
function $boxOf(editor: LexicalEditor, place: ProsePlace): DOMRect | undefined {
  const ranges = $readLines().flatMap((line) =>
    partIn(place, line).flatMap(({ start, end }) => rangeIn(editor, line, start, end) ?? []),
  )
  const [first, last] = [ranges[0], ranges.at(-1)]
  const scroller = editor.getRootElement()?.parentElement?.getBoundingClientRect()
  if (!first || !last || !scroller) return undefined
  first.setEnd(last.endContainer, last.endOffset)
  const { left, top, width, bottom } = first.getBoundingClientRect()
  const lowest = Math.max(top, scroller.bottom - ROOM_PX)
  const isLong = bottom - top > scroller.height - ROOM_PX
  return new DOMRect(left, top, width, (isLong ? Math.min(bottom, lowest) : bottom) - top)
}
