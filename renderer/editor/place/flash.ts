import type { LexicalEditor } from 'lexical'
import { partIn, type ProsePlace } from '../../../shared/document/index.ts'
import { paintMark } from './painter.ts'

const FLASH_MS = 1600

/** Marks what was written over something else for a moment, so that the eye finds it. */
export function flash(editor: LexicalEditor, places: readonly ProsePlace[]): void {
  const stop = paintMark(editor, {
    name: 'quillvane-replaced',
    priority: 3,
    where: (line) => places.flatMap((place) => partIn(place, line)),
  })
  setTimeout(stop, FLASH_MS)
}
