import { $getRoot, $isElementNode, type EditorState } from 'lexical'
import { $textSpans } from '../place/text-range.ts'

/** Puts the caret behind what has changed since `before`: the author sees it there, and goes on there. */
export function $goToChange(before: EditorState): void {
  const text = $joinBlocks()
  let place = findEndOfChange(before.read($joinBlocks), text)
  if (place === undefined) return
  for (const block of $getRoot().getChildren()) {
    const blockText = block.getTextContent()
    if (place > blockText.length) {
      place -= blockText.length + 1
      continue
    }
    if (!$isElementNode(block)) return
    const offset = blockText.slice(0, place).replaceAll('\n', '').length
    for (const { node, start, end } of $textSpans(block)) {
      if (offset <= end) return void node.select(offset - start, offset - start)
    }
    block.selectEnd()
    return
  }
}

const $joinBlocks = () =>
  $getRoot()
    .getChildren()
    .map((block) => block.getTextContent())
    .join('\n')

/** Where in `after` that which differs from `before` ends; undefined where nothing does. */
function findEndOfChange(before: string, after: string): number | undefined {
  if (before === after) return undefined
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let left = shorter - start
  let end = after.length
  for (
    let distance = before.length - after.length;
    left > 0 && before[end - 1 + distance] === after[end - 1];
    left--
  ) {
    end--
  }
  return end
}
