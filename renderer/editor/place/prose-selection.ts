import {
  $createRangeSelection,
  $isRangeSelection,
  type BaseSelection,
  type PointType,
  type RangeSelection,
} from 'lexical'
import { partIn, type ProsePlace } from '../../../shared/document/index.ts'
import { type EditorLine, $readLines } from './prose-lines.ts'

/** Words of the chapter, with a line for each paragraph, and where they stand. */
export interface ProsePassage {
  text: string
  place: ProsePlace
}

/** The selected words; undefined where none are selected. */
export function $readSelectedWords(selection: BaseSelection | null): ProsePassage | undefined {
  if (!$isRangeSelection(selection) || selection.isCollapsed()) return undefined
  const lines = $readLines()
  const [from, to] = endsOf(selection)
  const [start, end] = [findPoint(lines, from), findPoint(lines, to)]
  if (!start || !end) return undefined
  const place = placeBetween(start, end)
  const parts = lines.flatMap((line) =>
    partIn(place, line).map((part) => line.text.slice(part.start, part.end)),
  )
  const text = parts.join('\n')
  return text === '' ? undefined : { text, place }
}

/** Without the blanks at its ends, so that whatever takes its place leaves the paragraphs around it alone. */
export function trimPassage({ text, place }: ProsePassage): ProsePassage | undefined {
  const words = text.trim()
  if (words === '') return undefined
  const before = text.slice(0, text.indexOf(words)).split('\n')
  const lines = words.split('\n')
  const line = place.line + before.length - 1
  const start = (before.length > 1 ? 0 : place.start) + before.at(-1)!.length
  const end = (lines.length > 1 ? 0 : start) + lines.at(-1)!.length
  return {
    text: words,
    place: placeBetween({ line, offset: start }, { line: line + lines.length - 1, offset: end }),
  }
}

interface ProsePoint {
  line: number
  offset: number
}

/** Where a selection or a caret begins. */
export const $startOfSelection = (selection: RangeSelection): ProsePoint | undefined =>
  findPoint($readLines(), endsOf(selection)[0])

export const $endOfSelection = (selection: RangeSelection): ProsePoint | undefined =>
  findPoint($readLines(), endsOf(selection)[1])

/** Leaves a caret behind what was selected. */
export function $collapseToEnd(selection: RangeSelection): void {
  const { key, offset, type } = endsOf(selection)[1]
  selection.anchor.set(key, offset, type)
  selection.focus.set(key, offset, type)
}

export function placeBetween(start: ProsePoint, end: ProsePoint): ProsePlace {
  const place = { line: start.line, start: start.offset, end: end.offset }
  return end.line === start.line ? place : { ...place, endLine: end.line }
}

const endsOf = (selection: RangeSelection): [PointType, PointType] =>
  selection.isBackward() ? [selection.focus, selection.anchor] : [selection.anchor, selection.focus]

function findPoint(lines: readonly EditorLine[], { key, offset, type }: PointType): ProsePoint | undefined {
  if (type === 'text') {
    for (const { index, pieces } of lines) {
      const piece = pieces.find(({ node }) => node.getKey() === key)
      if (piece) return { line: index, offset: piece.start + offset }
    }
  }
  // In an empty line, or beside a text.
  const line = lines.findLast(({ block, firstChild }) => block.getKey() === key && firstChild <= offset)
  return line && { line: line.index, offset: offset > line.firstChild ? line.text.length : 0 }
}

/** The selection of what stands in a place; undefined where the chapter has no such place any more. */
export function $selectionAt({ line, start, end, endLine = line }: ProsePlace): RangeSelection | undefined {
  const lines = $readLines()
  const selection = $createRangeSelection()
  const isCaret = line === endLine && start === end
  const isSet =
    setPoint(selection.anchor, lines, line, start, 'second') &&
    setPoint(selection.focus, lines, endLine, end, isCaret ? 'second' : 'first')
  return isSet ? selection : undefined
}

/** A point between two pieces of a line can stand in either. */
function setPoint(
  point: PointType,
  lines: readonly EditorLine[],
  index: number,
  offset: number,
  side: 'first' | 'second',
): boolean {
  const line = lines.find((other) => other.index === index)
  if (!line || offset > line.text.length) return false
  const isBefore = ({ start }: { start: number }) => (side === 'first' ? start < offset : start <= offset)
  const piece = line.pieces.findLast(isBefore) ?? line.pieces[0]
  if (piece) point.set(piece.node.getKey(), offset - piece.start, 'text')
  else point.set(line.block.getKey(), line.firstChild, 'element')
  return true
}
