import { type RefObject, useCallback, useMemo, useRef, useState } from 'react'
import type { ChapterDetail } from '../../../shared/novel/index.ts'
import type { AnchorRect, ChapterEditorHandle } from '../place/editor-handle.tsx'
import type { SelectionReport } from '../place/selection-report.tsx'
import type { SelectionToken, TextRange } from '../place/text-range.ts'
import { createCaretWordIndexStore, createNumberStore, type NumberStore } from './number-store.ts'

interface ChapterSelection {
  text: string
  rect: AnchorRect | undefined
  range: TextRange | undefined
}

const NOTHING: ChapterSelection = { text: '', rect: undefined, range: undefined }

interface ChapterLiveSnapshot {
  editorRef: RefObject<ChapterEditorHandle | null>
  getLiveText: () => string | undefined
  selection: ChapterSelection
  /** Finds the selection again after the chapter has changed. */
  selectionToken: SelectionToken | undefined
  caretWordIndex: NumberStore
  wordCount: NumberStore
  /** For `ChapterEditor`. */
  handleSelectionChange: (report: SelectionReport) => void
  clearSelection: () => void
}

/** What the tools beside the editor read of it: the text, the selection, the caret. A caret alone draws nothing. */
export function useChapterLiveSnapshot(
  chapter: Pick<ChapterDetail, 'id' | 'updatedAt'> | undefined,
): ChapterLiveSnapshot {
  const editorRef = useRef<ChapterEditorHandle>(null)
  const [caretWordIndex] = useState(createCaretWordIndexStore)
  const [wordCount] = useState(() => createNumberStore())
  const [selection, setSelection] = useState(NOTHING)
  const chapterId = chapter?.id
  const chapterVersion = chapter?.updatedAt
  const selectionToken = useMemo(
    () =>
      chapterId !== undefined && chapterVersion !== undefined && selection.text !== '' && selection.range
        ? { chapterId, chapterVersion, ...selection.range, selectedText: selection.text }
        : undefined,
    [chapterId, chapterVersion, selection],
  )
  const clearSelection = useCallback(() => setSelection(NOTHING), [])
  const handleSelectionChange = useCallback(
    ({ text, rect, range, caretWordIndex: index }: SelectionReport) => {
      if (index !== undefined) caretWordIndex.set(index)
      // The same value again draws nothing: a moving caret costs no rendering.
      setSelection(text !== '' || rect || range ? { text, rect, range } : NOTHING)
    },
    [caretWordIndex],
  )
  return {
    editorRef,
    getLiveText: useCallback(() => editorRef.current?.getPlainText(), []),
    selection,
    selectionToken,
    caretWordIndex,
    wordCount,
    handleSelectionChange,
    clearSelection,
  }
}
