import {
  $getSelection,
  $isBlockElementNode,
  $isRangeSelection,
  $isElementNode,
  CLICK_COMMAND,
  COMMAND_PRIORITY_LOW,
  type LexicalEditor,
} from 'lexical'

/**
 * With a third click a browser selects a paragraph and the very beginning of the next one, which whatever is typed then would
 * pull up behind it.
 */
export const registerWholeParagraph = (editor: LexicalEditor): (() => void) =>
  editor.registerCommand(
    CLICK_COMMAND,
    ({ detail }) => {
      if (detail >= 3) $leaveNextParagraph()
      return false
    },
    COMMAND_PRIORITY_LOW,
  )

function $leaveNextParagraph(): void {
  const selection = $getSelection()
  if (!$isRangeSelection(selection) || selection.isCollapsed() || selection.focus.offset > 0) return
  const next = [selection.focus.getNode(), ...selection.focus.getNode().getParents()].find(
    $isBlockElementNode,
  )
  const selected = next?.getPreviousSibling()
  if (!$isElementNode(selected) || next?.isParentOf(selection.anchor.getNode())) return
  const { key, offset, type } = selection.anchor
  selected.selectEnd().anchor.set(key, offset, type)
}
