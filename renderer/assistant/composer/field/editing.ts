import { createEmptyHistoryState, registerHistory } from '@lexical/history'
import {
  $create,
  $createTextNode,
  $getEditor,
  $getNearestNodeFromDOMNode,
  $getRoot,
  $getSelection,
  $isTextNode,
  $setSelection,
  COMMAND_PRIORITY_CRITICAL,
  COMMAND_PRIORITY_LOW,
  HISTORY_MERGE_TAG,
  KEY_DOWN_COMMAND,
  KEY_ENTER_COMMAND,
  type LexicalEditor,
  mergeRegister,
  RootNode,
  type TextNode,
} from 'lexical'
import type { AiAgentTaskReference } from '../../../../shared/assistant/index.ts'
import { registerWrittenLines } from '../../../editor/index.ts'
import { isImeKeyEvent } from '../../../kit/index.ts'
import { type ComposerPart, type InvocableCommand, leadingCommandRange } from '../../message/index.ts'
import { registerClipboard } from './clipboard.ts'
import { $contentNodes, $readParts } from './content.ts'
import { CommandNode, ReferenceChipNode } from './nodes.tsx'

export interface ComposerBehaviour {
  commands: readonly InvocableCommand[]
  /** What a pasted "@label" can mean. */
  listReferences: () => readonly AiAgentTaskReference[]
  onPartsChange: (parts: ComposerPart[]) => void
  onSubmit: () => void
  onPasteFiles: (files: File[]) => void
}

const UNDO_STEP_MS = 300

export function registerComposer(editor: LexicalEditor, getBehaviour: () => ComposerBehaviour): () => void {
  return mergeRegister(
    registerHistory(editor, createEmptyHistoryState(), UNDO_STEP_MS),
    registerClipboard(editor, getBehaviour),
    registerWrittenLines(editor, (text) => $getSelection()?.insertRawText(text)),
    editor.registerNodeTransform(RootNode, () => $markLeadingCommand(getBehaviour().commands)),
    editor.registerUpdateListener(({ editorState, dirtyElements }) => {
      if (dirtyElements.size > 0) getBehaviour().onPartsChange(editorState.read($readParts))
    }),
    editor.registerCommand(
      KEY_DOWN_COMMAND,
      // True keeps the editor, and with it the pickers, from acting. The browser still does what it does.
      (event) => isImeKeyEvent(event) || isFormattingKey(event) || $isForFocusedToken(event),
      COMMAND_PRIORITY_CRITICAL,
    ),
    editor.registerCommand(
      KEY_ENTER_COMMAND,
      (event) => {
        if (event?.shiftKey) return false
        event?.preventDefault()
        getBehaviour().onSubmit()
        return true
      },
      COMMAND_PRIORITY_LOW,
    ),
  )
}

/** Plain text has no use for them, and the program has: they are its shortcuts. */
function isFormattingKey({ key, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return (ctrlKey || metaKey) && ['b', 'i', 'u'].includes(key.toLowerCase())
}

/**
 * Tab leads from the text to its command and its chips. There Enter means a click, as on any button, and no key changes the
 * text.
 */
function $isForFocusedToken(event: KeyboardEvent): boolean {
  const { target, key } = event
  if (!(target instanceof HTMLElement) || target === $getEditor().getRootElement()) return false
  const node = $getNearestNodeFromDOMNode(target)
  if (!(node instanceof ReferenceChipNode || node instanceof CommandNode)) return false
  if (key === 'Enter') {
    event.preventDefault()
    target.click()
  }
  return true
}

/** Other commands than before may lead the message. */
export function markAgain(editor: LexicalEditor): void {
  if (!editor.read(() => $getRoot().getTextContent().trimStart().startsWith('/'))) return
  const isWrittenIn = editor.getRootElement() === document.activeElement
  const $mark = () => {
    $getRoot().markDirty()
    // A caret in the field takes the keyboard, wherever the author writes.
    if (!isWrittenIn) $setSelection(null)
  }
  editor.update($mark, { tag: HISTORY_MERGE_TAG })
}

/** Marks the command that leads the message. Whatever else looks like one stays text. */
function $markLeadingCommand(commands: readonly InvocableCommand[]): void {
  // What an input method is writing must stay in its node, or its letters come out twice.
  if ($getEditor().isComposing()) return
  const nodes = $contentNodes()
  const first = nodes.findIndex((node) => node.getTextContent().trim() !== '')
  const line = first < 0 ? [] : nodes.slice(first)
  const text = line.map((node) => node.getTextContent()).join('')
  const range = $isTextNode(line[0]) ? leadingCommandRange(text, commands) : undefined

  const marked = nodes.filter((node) => node instanceof CommandNode)
  for (const node of marked) {
    const isRight = range && node === line[0] && node.getTextContent() === text.slice(range.start, range.end)
    // The editor joins it with its neighbours, and comes here again.
    if (!isRight) node.replace($createTextNode(node.getTextContent()))
  }
  if (!range || marked.length > 0) return
  const command = (line[0] as TextNode).splitText(range.start, range.end)[range.start > 0 ? 1 : 0]!
  command.replace($create(CommandNode).setTextContent(command.getTextContent()))
}
