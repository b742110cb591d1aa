import {
  $createLineBreakNode,
  $createParagraphNode,
  $createTextNode,
  $getEditor,
  $getRoot,
  $getSelection,
  $isElementNode,
  $isRangeSelection,
  COMMAND_PRIORITY_CRITICAL,
  KEY_DOWN_COMMAND,
  KEY_ENTER_COMMAND,
  type LexicalEditor,
  type LexicalNode,
  mergeRegister,
  TextNode,
} from 'lexical'
import { cutTemplateText, readDirective } from '../../../../../shared/templates/index.ts'
import { isImeKeyEvent } from '../../../../kit/index.ts'
import { $createTemplateTokenNode } from './token-node.tsx'

// The text of one field as nodes of its editor, all in one paragraph.

export const $readText = (): string => $getRoot().getTextContent()

const $nodesOf = (text: string): LexicalNode[] =>
  cutTemplateText(text).flatMap((piece): LexicalNode | LexicalNode[] =>
    readDirective(piece)
      ? $createTemplateTokenNode(piece)
      : piece
          .split('\n')
          .flatMap((line, index) => [
            ...(index > 0 ? [$createLineBreakNode()] : []),
            ...(line ? [$createTextNode(line)] : []),
          ]),
  )

/** With the caret behind as many characters of the text. */
export function $writeText(text: string, caret: number): void {
  $getRoot()
    .clear()
    .append($createParagraphNode().append(...$nodesOf(text)))
  $selectAt(caret)
}

function $selectAt(caret: number): void {
  const paragraph = $getRoot().getFirstChild()
  if (!$isElementNode(paragraph)) return
  let left = caret
  for (const [index, node] of paragraph.getChildren().entries()) {
    const length = node.getTextContentSize()
    if (left <= length) {
      if (node instanceof TextNode) node.select(left, left)
      else paragraph.select(index + Number(left > 0), index + Number(left > 0))
      return
    }
    left -= length
  }
  paragraph.selectEnd()
}

/** Turns what was typed or pasted into a token as soon as its last brace stands. The caret stays where it was. */
function $formTokens(node: TextNode): void {
  // What an input method is writing must stay in its node, or its letters come out twice.
  if ($getEditor().isComposing()) return
  const pieces = cutTemplateText(node.getTextContent())
  if (!pieces.some(readDirective)) return
  const selection = $getSelection()
  const hasCaret = $isRangeSelection(selection) && selection.focus.key === node.getKey()
  const before = node.getPreviousSiblings().reduce((sum, other) => sum + other.getTextContentSize(), 0)
  const caret = hasCaret ? before + selection.focus.offset : undefined
  for (const made of $nodesOf(node.getTextContent())) node.insertBefore(made, false)
  node.remove()
  if (caret !== undefined) $selectAt(caret)
}

export function registerTemplateText(
  editor: LexicalEditor,
  isMultiline: boolean,
  onChange: (text: string) => void,
): () => void {
  return mergeRegister(
    editor.registerNodeTransform(TextNode, $formTokens),
    editor.registerUpdateListener(({ editorState, dirtyElements, dirtyLeaves }) => {
      if (dirtyElements.size > 0 || dirtyLeaves.size > 0) onChange(editorState.read($readText))
    }),
    editor.registerCommand(KEY_DOWN_COMMAND, isImeKeyEvent, COMMAND_PRIORITY_CRITICAL),
    editor.registerCommand(
      KEY_ENTER_COMMAND,
      (event) => {
        if (!isMultiline) event?.preventDefault()
        return !isMultiline
      },
      COMMAND_PRIORITY_CRITICAL,
    ),
  )
}
