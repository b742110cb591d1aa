import { $getRoot, $setSelection, type EditorState } from 'lexical'
import { placeIn, proseOf } from '../../../shared/document/index.ts'
import { $selectionAt } from '../place/prose-selection.ts'

/** Puts the caret behind what has changed since `before`: the author sees it there, and goes on there. */
export function $goToChange(before: EditorState): void {
  const prose = $readProse()
  const end = findEndOfChange(before.read($readProse), prose)
  const caret = end === undefined ? undefined : $selectionAt(placeIn(prose, end))
  if (caret) $setSelection(caret)
}

const $readProse = () => proseOf($getRoot().getTextContent())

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
