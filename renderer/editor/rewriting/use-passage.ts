import type { LexicalEditor } from 'lexical'
import { useEffect, useState } from 'react'
import { partIn, type ProsePlace } from '../../../shared/document/index.ts'
import { paintMark, rangeIn } from '../place/painter.ts'
import { $readLines } from '../place/prose-lines.ts'
import { $readSelectedWords, type ProsePassage } from '../place/prose-selection.ts'
import { $resolveProseSelection } from '../place/remembered-selection.ts'

/** Less than this beneath a passage, and the layer would cover most of it. */
const ROOM_PX = 280

/**
 * Marks a passage while its author looks away from it, and answers where it stands in the window. It is found again when
 * the text around it changes; where it no longer can be, the last place stays.
 */
export function usePassage(editor: LexicalEditor, passage: ProsePassage | undefined): DOMRect | undefined {
  const [box, setBox] = useState<DOMRect>()
  useEffect(() => {
    const root = editor.getRootElement()
    if (!passage || !root) return undefined
    let place: ProsePlace | undefined = passage.place
    const mark = {
      name: 'quillvane-rewritten',
      priority: 2,
      where: (line: { index: number; text: string }) => (place ? partIn(place, line) : []),
    }
    const look = () => {
      const found = editor.getEditorState().read(() => {
        place = $readSelectedWords(
          $resolveProseSelection(passage.text, place ?? passage.place) ?? null,
        )?.place
        return place && $boxOf(editor, place)
      })
      if (found) setBox(found)
    }
    look()
    const stopPainting = paintMark(editor, mark)
    // A change above the passage moves it, and every change of the lines changes the height of the prose.
    const resizing = new ResizeObserver(look)
    resizing.observe(root)
    return () => {
      resizing.disconnect()
      stopPainting()
      setBox(undefined)
    }
  }, [editor, passage])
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
