import {
  $addUpdateTag,
  $createParagraphNode,
  $getRoot,
  $getSelection,
  $isElementNode,
  $isLineBreakNode,
  $isRangeSelection,
  $onUpdate,
  $setSelection,
  BEFORE_INPUT_COMMAND,
  COMMAND_PRIORITY_HIGH,
  CONTROLLED_TEXT_INSERTION_COMMAND,
  DROP_COMMAND,
  type ElementNode,
  FOCUS_COMMAND,
  FORMAT_ELEMENT_COMMAND,
  FORMAT_TEXT_COMMAND,
  KEY_DOWN_COMMAND,
  KEY_ESCAPE_COMMAND,
  type LexicalEditor,
  type LexicalNode,
  mergeRegister,
  type NodeKey,
  PASTE_COMMAND,
  SKIP_DOM_SELECTION_TAG,
  SKIP_SCROLL_INTO_VIEW_TAG,
} from 'lexical'
import { undoManagerOf } from '../binding/bind-document.ts'
import { hasScenes, isFromOtherEditor, readTransferredText } from './transferred-text.ts'
import { registerWrittenLines } from './written-lines.ts'

/** Keeps a chapter what it is, paragraphs of unformatted text, whatever is typed, pasted or dropped. */
export function registerPlainProse(editor: LexicalEditor): () => void {
  return mergeRegister(
    registerWrittenLines(editor, $insertProse),
    editor.registerCommand(FORMAT_TEXT_COMMAND, () => true, COMMAND_PRIORITY_HIGH),
    editor.registerCommand(FORMAT_ELEMENT_COMMAND, () => true, COMMAND_PRIORITY_HIGH),
    // The editor's own keys for bold, italic and underline mean nothing here. Left alone, the same keys reach
    // the commands of the program.
    editor.registerCommand(
      KEY_DOWN_COMMAND,
      ({ key, ctrlKey, metaKey }) => (ctrlKey || metaKey) && ['b', 'i', 'u'].includes(key.toLowerCase()),
      COMMAND_PRIORITY_HIGH,
    ),
    // The editor would let go of the keyboard, and what is typed next would be lost.
    editor.registerCommand(KEY_ESCAPE_COMMAND, () => true, COMMAND_PRIORITY_HIGH),
    // Once another field has had the caret, the browser would put it at the beginning of the chapter. Only a
    // press on the prose says itself where it belongs.
    editor.registerCommand(
      FOCUS_COMMAND,
      () => {
        if (editor.getRootElement()?.matches(':active')) return false
        $addUpdateTag(SKIP_SCROLL_INTO_VIEW_TAG)
        $setSelection($getSelection()?.clone() ?? null)
        return false
      },
      COMMAND_PRIORITY_HIGH,
    ),
    editor.registerCommand(
      PASTE_COMMAND,
      (event) => {
        const transfer = 'clipboardData' in event ? event.clipboardData : undefined
        event.preventDefault()
        if (transfer) editor.update(() => $insertTransferred(editor, transfer))
        return true
      },
      COMMAND_PRIORITY_HIGH,
    ),
    // The editor would take in what comes from another one of its kind, such as a message, with its form. The browser hands
    // over the words alone.
    editor.registerCommand(
      DROP_COMMAND,
      ({ dataTransfer }) => dataTransfer !== null && isFromOtherEditor(editor, dataTransfer),
      COMMAND_PRIORITY_HIGH,
    ),
    // Whoever drags words out of the chapter, into a note or a message, wants them there as well.
    editor.registerCommand(
      BEFORE_INPUT_COMMAND,
      (event) => {
        if (event.inputType !== 'deleteByDrag') return false
        event.preventDefault()
        $addUpdateTag(SKIP_DOM_SELECTION_TAG)
        return true
      },
      COMMAND_PRIORITY_HIGH,
    ),
    // What comes from outside by drag and drop, or from a spelling correction, arrives here as well.
    editor.registerCommand(
      CONTROLLED_TEXT_INSERTION_COMMAND,
      (event) => {
        if (typeof event === 'string' || !event.dataTransfer) return false
        $insertTransferred(editor, event.dataTransfer)
        return true
      },
      COMMAND_PRIORITY_HIGH,
    ),
  )
}

/** Between what was typed before and what is typed next, it is a step of its own in the history. */
function $insertTransferred(editor: LexicalEditor, transfer: DataTransfer): void {
  const text = readTransferredText(transfer)
  if (text === '') return
  const endStep = () => undoManagerOf(editor)?.stopCapturing()
  endStep()
  $insertProse(text, { keepsBlankLines: hasScenes(transfer) })
  $onUpdate(endStep)
}

/** Word processors hand over a line break inside a paragraph as a vertical tab, others as a separator. */
const LINE_BREAK = /\r\n|[\r\v\f\u0085\u2028\u2029]/g

/**
 * Writes text over the selection, or at the end when there is none; every line becomes a paragraph. Blank lines part scenes in
 * a chapter, and elsewhere paragraphs, which need none here.
 */
export function $insertProse(text: string, { keepsBlankLines = false } = {}): void {
  const selection = $getSelection()
  const target = $isRangeSelection(selection) ? selection : $getRoot().selectEnd()
  const lines = text.replaceAll(LINE_BREAK, '\n')
  if (!/[\n\t]/.test(lines)) {
    target.insertText(lines)
    return
  }
  const preExisting = new Set($lineBreaks().map((lineBreak) => lineBreak.getKey()))
  target.insertRawText(lines)
  $splitImportedLineBreaks(preExisting, keepsBlankLines)
}

/** Turns every line break that is not among `preExisting` into a new paragraph. */
function $splitImportedLineBreaks(preExisting: ReadonlySet<NodeKey>, keepsBlankLines: boolean): void {
  // From the end, so that each step moves one line and not all that follow.
  for (const lineBreak of $lineBreaks().reverse()) {
    const block = lineBreak.getParent()
    if (preExisting.has(lineBreak.getKey()) || !$isElementNode(block) || block.isInline()) continue
    const paragraph = $createParagraphNode()
    paragraph.append(...lineBreak.getNextSiblings())
    lineBreak.remove()
    block.insertAfter(paragraph)
    if (keepsBlankLines) continue
    $removeIfBlank(block)
    $removeIfBlank(paragraph)
  }
}

function $removeIfBlank(block: ElementNode): void {
  const isBlank = block.getChildren().every((child) => child.getTextContent().trim() === '')
  if (isBlank && $getRoot().getChildrenSize() > 1) block.remove()
}

function $lineBreaks(parent: ElementNode = $getRoot()): LexicalNode[] {
  return parent
    .getChildren()
    .flatMap((node) => ($isLineBreakNode(node) ? [node] : $isElementNode(node) ? $lineBreaks(node) : []))
}
