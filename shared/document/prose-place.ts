/**
 * A stretch of a chapter's prose. Whatever points at words counts like this, in pages and in the main process: what is
 * written in one line moves nothing in the others.
 */
export interface ProsePlace {
  /**
   * Counts the lines of the chapter's prose from 0: each paragraph and each entry of a list is one, also an empty one. A
   * line break inside of a paragraph begins another.
   */
  line: number
  /** In UTF-16 units of the line's text. */
  start: number
  end: number
  /** The line in which `end` lies, where the stretch runs on. */
  endLine?: number
}

/**
 * A chapter's prose, with one break between two lines. Its plain text, as it is stored and as editors give it, has two
 * between paragraphs.
 */
export const proseOf = (plainText: string): string => plainText.replaceAll('\n\n', '\n')

/** Where in a prose the units from `start` to `end` stand. */
export function placeIn(prose: string, start: number, end = start): ProsePlace {
  const [line, lineStart] = lineAt(prose, start)
  const [endLine, endLineStart] = lineAt(prose, end, line, lineStart)
  const place = { line, start: start - lineStart, end: end - endLineStart }
  return endLine === line ? place : { ...place, endLine }
}

/** The line that holds a unit of the prose, and where it begins. The search begins at a line further up. */
function lineAt(prose: string, at: number, line = 0, lineStart = 0): [line: number, lineStart: number] {
  for (;;) {
    const lineEnd = prose.indexOf('\n', lineStart)
    if (lineEnd < 0 || lineEnd >= at) return [line, lineStart]
    lineStart = lineEnd + 1
    line++
  }
}

/** The other way round: at which unit of the prose a place begins. */
export function offsetIn(prose: string, { line, start }: ProsePlace): number {
  let lineStart = 0
  for (let above = 0; above < line; above++) lineStart = prose.indexOf('\n', lineStart) + 1 || prose.length
  return lineStart + start
}

/** What of a place lies in one line of the chapter: a stretch, or none. */
export function partIn(
  { line, start, end, endLine = line }: ProsePlace,
  { index, text }: { index: number; text: string },
): { start: number; end: number }[] {
  if (index < line || index > endLine) return []
  return [{ start: index === line ? start : 0, end: index === endLine ? end : text.length }]
}
