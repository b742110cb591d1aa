import { digestOf, noteShownText, readShownText } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import type { ToolInstance } from '../../assistant/record/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { documentPath } from '../documents/paths.ts'

/** A text that a change replaces as a whole. */
interface WholeText {
  /** Whose it is, and which of its texts. */
  of: readonly string[]
  text: string
}

export const outlineText = (id: string, text: string): WholeText => ({ of: ['outlines', id], text })

const pathOf = ({ of }: WholeText): string => documentPath('app', of)

/** Notes how much of it the model has before its eyes: all, unless only its beginning was shown. */
export function noteSeenText(
  connection: Connection,
  call: ToolInstance,
  whole: WholeText,
  shown = whole.text,
): void {
  const place = { path: pathOf(whole), revision: digestOf(whole.text), start: 0, end: shown.length }
  noteShownText(connection, call, place)
}

/** Whether the model knows all that a replacement would take away. */
export function hasSeenText(connection: Connection, { sessionId }: ToolScope, whole: WholeText): boolean {
  const { text } = whole
  const shown = readShownText(connection, sessionId, pathOf(whole))
  return !text || (shown?.revision === digestOf(text) && shown.until >= text.length)
}
