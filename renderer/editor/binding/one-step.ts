import { $addUpdateTag, type LexicalEditor } from 'lexical'
import { undoManagerOf } from './bind-document.ts'

/** Changes the chapter in one step of the history, whatever was typed just before and after. */
export function changeInOneStep<Result>(editor: LexicalEditor, change: () => Result, tag?: string): Result {
  undoManagerOf(editor)?.stopCapturing()
  let result: Result
  editor.update(
    () => {
      if (tag) $addUpdateTag(tag)
      result = change()
    },
    { discrete: true },
  )
  undoManagerOf(editor)?.stopCapturing()
  return result!
}
