import { $isListNode } from '@lexical/list'
import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { $createParagraphNode, $createTextNode, $getRoot, $getSelection, $isRangeSelection } from 'lexical'
import { useCommandHandler } from '../../shell/index.ts'
import { changeInOneStep } from '../binding/one-step.ts'
import { $collapseToEnd } from '../place/prose-selection.ts'

/** As manuscripts have it. Unlike a blank line it survives every format and every platform. */
const SCENE_BREAK = '* * *'

/** Answers the command that begins another scene at the caret. */
export function SceneBreakPlugin() {
  const [editor] = useLexicalComposerContext()
  useCommandHandler('editor.insertSeparator', () => {
    if (!editor.isEditable()) return
    changeInOneStep(editor, $insertSceneBreak)
    editor.focus()
  })
  return null
}

/** The break gets a line of its own, and the author goes on below it. Selected words stay. */
export function $insertSceneBreak(): void {
  const live = $getSelection()
  const selection = $isRangeSelection(live) ? live : $getRoot().selectEnd()
  $collapseToEnd(selection)
  const { key, offset, type } = selection.anchor
  const block = selection.anchor.getNode().getTopLevelElementOrThrow()
  const sceneBreak = $createParagraphNode().append($createTextNode(SCENE_BREAK))
  if ($isListNode(block)) {
    // Inside of a list there are no scenes.
    block.insertAfter(sceneBreak)
    sceneBreak.insertAfter($createParagraphNode()).selectStart()
    return
  }
  const isAtStart = offset === 0 && (type === 'element' || block.getFirstDescendant()?.getKey() === key)
  const scene = isAtStart ? block : selection.insertParagraph()
  scene?.insertBefore(sceneBreak)
}
