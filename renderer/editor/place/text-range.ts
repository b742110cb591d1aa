import {
  $createRangeSelection,
  $getRoot,
  $isElementNode,
  $isRangeSelection,
  $isTextNode,
  type BaseSelection,
  type ElementNode,
  type PointType,
  type RangeSelection,
  type TextNode,
} from 'lexical'

// Places in a chapter are counted in two ways. A text offset counts the characters of all texts with nothing
// between the blocks; a plain-text offset counts those of the chapter's plain text, which has blank lines
// there. `toPlainTextOffset` leads from the first to the second.

/** Where a selection lies, in text offsets. */
export interface TextRange {
  anchorOffset: number
  focusOffset: number
  start: number
  end: number
}

/** Remembers a selection beyond the moment, together with the text it held. */
export interface SelectionToken extends TextRange {
  chapterId: string
  /** When the chapter was last changed, as far as the page knew then. */
  chapterVersion: number
  selectedText: string
}

/** Every text of the chapter in its order, with the text offset at which it starts. */
export function* $textSpans(parent: ElementNode = $getRoot(), from = 0): Generator<TextSpan, number> {
  let offset = from
  for (let node = parent.getFirstChild(); node !== null; node = node.getNextSibling()) {
    if ($isTextNode(node)) {
      const end = offset + node.getTextContentSize()
      yield { node, start: offset, end }
      offset = end
    } else if ($isElementNode(node)) {
      offset = yield* $textSpans(node, offset)
    }
  }
  return offset
}

export interface TextSpan {
  node: TextNode
  start: number
  end: number
}

/** Undefined for a caret, and for a selection whose ends are not in texts. */
export function $selectionTextNodeRange(selection: BaseSelection | null): TextRange | undefined {
  if (!$isRangeSelection(selection) || selection.isCollapsed()) return undefined
  const anchorOffset = $textOffsetOf(selection.anchor)
  const focusOffset = $textOffsetOf(selection.focus)
  if (anchorOffset === undefined || focusOffset === undefined) return undefined
  return {
    anchorOffset,
    focusOffset,
    start: Math.min(anchorOffset, focusOffset),
    end: Math.max(anchorOffset, focusOffset),
  }
}

/** The text offset at which a selection or caret begins. */
export function $liveSelectionStart({ anchor, focus }: RangeSelection): number | undefined {
  const ends = [$textOffsetOf(anchor), $textOffsetOf(focus)].filter((offset) => offset !== undefined)
  return ends.length === 2 ? Math.min(...ends) : undefined
}

function $textOffsetOf(point: PointType): number | undefined {
  if (point.type !== 'text') return undefined
  for (const { node, start } of $textSpans()) if (node.is(point.getNode())) return start + point.offset
  return undefined
}

/** The selection from one text offset to another, if both lie in texts. */
export function $selectionBetween(
  spans: readonly TextSpan[],
  start: number,
  end: number,
): RangeSelection | undefined {
  const first = spans.find((span) => span.start <= start && start < span.end)
  const last = spans.find((span) => span.start < end && end <= span.end)
  if (!first || !last || start < 0 || start >= end) return undefined
  const selection = $createRangeSelection()
  selection.anchor.set(first.node.getKey(), start - first.start, 'text')
  selection.focus.set(last.node.getKey(), end - last.start, 'text')
  return selection
}
