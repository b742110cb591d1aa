import { $getSelection, $isRangeSelection, type TextNode } from 'lexical'
import type { ProsePlace } from '../../../shared/document/index.ts'
import { type EditorLine, $readLines } from '../place/prose-lines.ts'

/**
 * Writes over stretches of single lines, given in their order, and answers where the new words stand. Only the texts
 * that hold them change: headings, lists and whatever else the author has made of the chapter stay.
 */
export function $replaceText(places: readonly ProsePlace[], write: (found: string) => string): ProsePlace[] {
  const lines = new Map($readLines().map((line) => [line.index, line]))
  const shifts = new Map<number, number>()
  const written = places.map((place) => {
    const text = write(lines.get(place.line)?.text.slice(place.start, place.end) ?? '')
    const shift = shifts.get(place.line) ?? 0
    const start = place.start + shift
    shifts.set(place.line, shift + text.length - (place.end - place.start))
    return { text, place: { line: place.line, start, end: start + text.length } }
  })
  // From the end, so that no place moves before its turn.
  for (const [index, { line, start, end }] of [...places.entries()].reverse()) {
    $writeOver(lines.get(line)?.pieces ?? [], start, end, written[index]!.text)
  }
  return written.map(({ place }) => place)
}

/** The new text stands where the old one began; what that had in further pieces of the line goes. */
function $writeOver(pieces: EditorLine['pieces'], start: number, end: number, text: string): void {
  const held = pieces.filter(
    ({ node, start: from }) => from < end && start < from + node.getTextContentSize(),
  )
  for (const [index, { node, start: from }] of [...held.entries()].reverse()) {
    const offset = Math.max(0, start - from)
    const length = Math.min(node.getTextContentSize(), end - from) - offset
    $splice(node, offset, length, index === 0 ? text : '')
  }
}

/** The caret stays among its words. */
function $splice(node: TextNode, offset: number, length: number, text: string): void {
  const selection = $getSelection()
  const points = $isRangeSelection(selection) ? [selection.anchor, selection.focus] : []
  const moved = points
    .filter((point) => point.key === node.getKey() && point.offset > offset)
    .map((point) => [point, Math.max(offset, point.offset - length) + text.length] as const)
  node.spliceText(offset, length, text)
  for (const [point, place] of moved) point.set(node.getKey(), place, 'text')
}
