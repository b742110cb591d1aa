/*
 * Gives code outside the editor a handle with which to read and change the open chapter. The
 * plugin builds it from the editor and the chapter id and puts it into a ref for as long as it is
 * mounted. Writing methods go through `change`, which wraps the work in `changeInOneStep`; reading
 * methods mostly go through `read`, which looks at the current editor state. Helpers whose names
 * begin with `$` use Lexical's active state, so they have to be called inside one of the two.
 */
import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import {
  $getRoot,
  $getSelection,
  $isRangeSelection,
  $setSelection,
  type LexicalEditor,
  SKIP_DOM_SELECTION_TAG,
} from 'lexical'
import { type RefObject, useEffect } from 'react'
import type { ProsePlace } from '../../../shared/document/index.ts'
import { betweenTexts } from '../../../shared/text/index.ts'
import { changeInOneStep } from '../binding/one-step.ts'
import { $insertProse } from '../prose/plain-prose.ts'
import { $replaceWholeDocument } from '../prose/whole-document.ts'
import { flash } from './flash.ts'
import { $readLines } from './prose-lines.ts'
import { $endOfSelection, placeBetween, $readSelectedWords, $startOfSelection } from './prose-selection.ts'
import { $resolveProseSelection, type SelectionToken } from './remembered-selection.ts'
import { locateMentionText } from './reveal.ts'

export interface AnchorRect {
  top: number
  left: number
  width: number
  height: number
}

interface WholeDocumentReplacement {
  chapterId: string
  text: string
  /** `documentRevision` of the text that this one takes the place of. */
  expectedRevision: string
  /**
   * Without one, the change is tagged `whole_document_replace`.
   */
  historyTag?: string
}

/** What the rest of the workspace may do with the chapter that is open. Every change is one step of the history. */
export interface ChapterEditorHandle {
  /**
   * With an empty `selectionText` and a live range, the text goes to that range, even if it is a
   * bare caret. Otherwise the place is looked up from `selectionText` and the token, and nothing
   * is written if none is found.
   */
  replaceSelectionText: (
    text: string,
    selectionText?: string,
    token?: SelectionToken,
  ) => 'replaced' | 'stale_or_ambiguous_selection'
  replaceWholeDocumentText: (
    replacement: WholeDocumentReplacement,
  ) => 'replaced' | 'document_changed' | 'wrong_chapter'
  insertTextAtCursor: (text: string) => void
  /** At the caret, else at the end of the chapter. */
  insertDictatedText: (text: string) => void
  /** Line by line, with what is selected and the line in which that begins. */
  getReadingText: () => { paragraphs: string[]; selectionText: string; caretParagraphIndex: number }
  getEditorContent: () => string
  getPlainText: () => string
  getSelectionAnchorRect: () => AnchorRect | undefined
  locateMentionText: (text: string, textRangeStart?: number) => boolean
  focus: () => void
}

/** Keeps `editorRef` pointing at the editor around it. */
export function SelectionReplacePlugin({
  editorRef,
  chapterId,
}: {
  editorRef: RefObject<ChapterEditorHandle | null>
  chapterId: string
}) {
  const [editor] = useLexicalComposerContext()
  useEffect(() => {
    const handle = createHandle(editor, chapterId)
    editorRef.current = handle
    return () => {
      // Clears the ref only if it still holds this handle, so that a handle put there by someone
      // else in the meantime survives.
      if (editorRef.current === handle) editorRef.current = null
    }
  }, [editor, editorRef, chapterId])
  return null
}

function createHandle(editor: LexicalEditor, chapterId: string): ChapterEditorHandle {
  const change = <Result,>(tag: string | undefined, perform: () => Result) =>
    changeInOneStep(editor, perform, tag)
  const read = <Result,>(perform: () => Result) => editor.getEditorState().read(perform)

  return {
    replaceSelectionText: (text, selectionText = '', token) => {
      // Set inside the change and read after it, so it stays undefined when the selection could
      // not be resolved, and nothing flashes.
      let written: ProsePlace | undefined
      const result = change('selection_replace', () => {
        const live = $getSelection()
        if (selectionText !== '' || !$isRangeSelection(live)) {
          const remembered = $resolveProseSelection(selectionText, token?.place)
          if (!remembered) return 'stale_or_ambiguous_selection'
          $setSelection(remembered)
        }
        written = $writeOverSelection(text)
        return 'replaced'
      })
      if (written) flash(editor, [written])
      return result
    },
    // The id is the one this handle was made for. Text meant for another chapter is turned away
    // before a change begins.
    replaceWholeDocumentText: ({ historyTag = 'whole_document_replace', ...replacement }) =>
      replacement.chapterId === chapterId
        ? change(historyTag, () => $replaceWholeDocument(replacement))
        : 'wrong_chapter',
    insertTextAtCursor: (text) => change(undefined, () => $insertProse(text)),
    insertDictatedText(text) {
      // Whoever writes elsewhere meanwhile keeps the keyboard there.
      const isWrittenIn = editor.getRootElement() === document.activeElement
      // The tag keeps Lexical from moving the browser's selection into the prose, which could take
      // the focus along.
      change(isWrittenIn ? undefined : SKIP_DOM_SELECTION_TAG, () => {
        if (!$isRangeSelection($getSelection())) $getRoot().selectEnd()
        // Read only after the selection has been settled, since the neighbouring text decides how
        // the words are joined. With the caret behind "The tide came.", `before` is that sentence
        // and `after` is empty; dictating "It took" then gives "The tide came. It took".
        const { before, after } = $lineAroundSelection()
        $insertProse(betweenTexts(before, text, after))
      })
    },
    getReadingText: () =>
      read(() => {
        // Without a range selection there is no caret line, `findIndex` gives -1, and `Math.max`
        // turns that into the first paragraph.
        const selection = $getSelection()
        const caret = $isRangeSelection(selection) ? $startOfSelection(selection) : undefined
        const lines = $readLines()
        return {
          paragraphs: lines.map(({ text }) => text),
          selectionText: $readSelectedWords(selection)?.text ?? '',
          caretParagraphIndex: Math.max(
            0,
            lines.findIndex(({ index }) => index === caret?.line),
          ),
        }
      }),
    getEditorContent: () => JSON.stringify(editor.getEditorState()),
    getPlainText: () => read(() => $getRoot().getTextContent()),
    getSelectionAnchorRect: getCurrentSelectionAnchorRect,
    locateMentionText: (text, start) => locateMentionText(editor, text, start),
    focus: () => editor.focus(),
  }
}

/**
 * Leaves out the selected words themselves. With offsets 4 to 8 selected in "The tide came.",
 * `before` is "The " and `after` is " came.". If the selection spans lines, `before` comes from
 * its first line and `after` from its last.
 */
function $lineAroundSelection(): { before: string; after: string } {
  const selection = $getSelection()
  if (!$isRangeSelection(selection)) return { before: '', after: '' }
  const [start, end] = [$startOfSelection(selection), $endOfSelection(selection)]
  const textOf = (line?: number) => $readLines().find(({ index }) => index === line)?.text ?? ''
  return {
    before: textOf(start?.line).slice(0, start?.offset),
    after: end ? textOf(end.line).slice(end.offset) : '',
  }
}

/** Answers where the text stands now. */
function $writeOverSelection(text: string): ProsePlace | undefined {
  // Called on both sides of the insertion: first it gives where the new text begins, then, with
  // the caret behind that text, where it ends. If either is missing, no place is returned.
  const $start = () => {
    const selection = $getSelection()
    return $isRangeSelection(selection) ? $startOfSelection(selection) : undefined
  }
  const start = $start()
  $insertProse(text, { keepsBlankLines: true })
  const end = $start()
  return start && end && placeBetween(start, end)
}

/** Where the selection is on the screen; undefined for a caret. */
export function getCurrentSelectionAnchorRect(): AnchorRect | undefined {
  // This is the browser's own selection, not Lexical's, and the box is measured in window
  // coordinates. A box with neither width nor height counts as no selection.
  const selection = getSelection()
  if (!selection || selection.rangeCount === 0 || selection.isCollapsed) return undefined
  const { top, left, width, height } = selection.getRangeAt(0).getBoundingClientRect()
  return width === 0 && height === 0 ? undefined : { top, left, width, height }
}
