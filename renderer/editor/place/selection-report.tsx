import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import {
  $getNodeByKey,
  $getRoot,
  $getSelection,
  $isElementNode,
  $isRangeSelection,
  $isTextNode,
  $onUpdate,
  type BaseSelection,
  COMMAND_PRIORITY_LOW,
  COMPOSITION_END_COMMAND,
  type EditorState,
  type LexicalNode,
  mergeRegister,
  type NodeKey,
  SELECTION_CHANGE_COMMAND,
} from 'lexical'
import { useEffect, useRef } from 'react'
import { changedBlocks } from '../binding/changed-blocks.ts'
import {
  type BlockReader,
  type CaretBlockIndex,
  countWords,
  createCaretBlockIndex,
  resolveCaretWordIndex,
} from './caret-word-index.ts'
import { type ProsePassage, $readSelectedWords } from './prose-selection.ts'

export interface SelectionReport {
  selection: ProsePassage | undefined
  caretWordIndex: number | undefined
}

interface SelectionReportPluginProps {
  onSelectionChange: (report: SelectionReport) => void
  /** The words of the whole chapter, as soon as it is there and whenever their number changes. */
  onWordCountChange?: (count: number) => void
}

/** Tells the workspace what is selected and how many words there are, at the cost of the blocks that changed. */
export function SelectionReportPlugin(props: SelectionReportPluginProps) {
  const [editor] = useLexicalComposerContext()
  const latest = useRef(props)
  useEffect(() => {
    latest.current = props
  })
  useEffect(() => {
    const cache = createCaretBlockIndex()
    let count: number | undefined
    let telling: ReturnType<typeof setTimeout> | undefined
    /** In the next pause: the whole page is laid out for it, and a letter would wait until that is done. */
    const tell = () => {
      telling = undefined
      if (count !== undefined) latest.current.onWordCountChange?.(count)
    }
    /** An editor is empty until its chapter has come, and a chapter may be empty too. */
    let isOpen = editor.isEditable()
    const countAgain = (state: EditorState) => {
      if (!isOpen) return
      const next = state.read(() => countWords(cache, $blockReader(cache)))
      if (count === undefined) latest.current.onWordCountChange?.(next)
      else if (next !== count || telling !== undefined) {
        clearTimeout(telling)
        telling = setTimeout(tell, 250)
      }
      count = next
    }
    const report = () => {
      if (editor.isComposing()) return
      latest.current.onSelectionChange(editor.getEditorState().read(() => $reportSelection(cache)))
    }
    /** The state that a command belongs to is there only when its update is over. */
    const reportLater = () => {
      $onUpdate(report)
      return false
    }
    countAgain(editor.getEditorState())
    return mergeRegister(
      () => clearTimeout(telling),
      editor.registerEditableListener((isEditable) => {
        if (isOpen || !isEditable) return
        isOpen = true
        // What the editor has taken in it shows a moment later.
        queueMicrotask(() => countAgain(editor.getEditorState()))
      }),
      editor.registerUpdateListener(({ dirtyElements, editorState, prevEditorState }) => {
        if (!dirtyElements.has('root')) return
        const blocks = changedBlocks(prevEditorState, editorState, dirtyElements.keys())
        if (!blocks) blockKeys.delete(cache)
        for (const key of blocks?.map((block) => block.getKey()) ?? dirtyElements.keys()) cache.dirty.add(key)
        countAgain(editorState)
      }),
      editor.registerCommand(SELECTION_CHANGE_COMMAND, reportLater, COMMAND_PRIORITY_LOW),
      // Nothing is reported while an author composes.
      editor.registerCommand(COMPOSITION_END_COMMAND, reportLater, COMMAND_PRIORITY_LOW),
    )
  }, [editor])
  return null
}

function $reportSelection(cache: CaretBlockIndex): SelectionReport {
  const selection = $getSelection()
  return { selection: $readSelectedWords(selection), caretWordIndex: $caretWordIndex(selection, cache) }
}

/** How many words stand before the caret. */
export function $caretWordIndex(selection: BaseSelection | null, cache: CaretBlockIndex): number | undefined {
  if (!$isRangeSelection(selection)) return undefined
  const { anchor } = selection
  const node = anchor.getNode()
  const block = node.getTopLevelElement()
  if (!block) return undefined
  const before = $isTextNode(node) && $isElementNode(block) ? $textBefore(block, node, anchor.offset) : ''
  return resolveCaretWordIndex(cache, block.getKey(), before, $blockReader(cache))
}

function $textBefore(block: LexicalNode, node: LexicalNode, offset: number): string {
  let text = ''
  for (const other of $isElementNode(block) ? block.getAllTextNodes() : []) {
    if (other.is(node)) return text + node.getTextContent().slice(0, offset)
    text += other.getTextContent()
  }
  return text
}

/** The order of the blocks, kept until one comes, goes or moves. */
const blockKeys = new WeakMap<CaretBlockIndex, readonly NodeKey[]>()

const $blockReader = (cache: CaretBlockIndex): BlockReader => ({
  readBlockKeys() {
    const known = blockKeys.get(cache)
    if (known) return known
    const keys = $getRoot().getChildrenKeys()
    blockKeys.set(cache, keys)
    return keys
  },
  readBlockText: (key) => $getNodeByKey(key)?.getTextContent() ?? '',
})
