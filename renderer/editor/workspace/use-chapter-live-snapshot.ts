/*
 * Bundles the editor's ref with three value stores, each made once per mount by a lazy
 * initializer, so the stores keep their identity across renders and a change reaches their
 * subscribers without a state change here. Selection reports enter through the stable callback,
 * which passes them on to the caret and selection stores.
 */
import { type RefObject, useCallback, useRef, useState } from 'react'
import type { ChapterEditorHandle } from '../place/editor-handle.tsx'
import type { ProsePassage } from '../place/prose-selection.ts'
import type { SelectionReport } from '../place/selection-report.tsx'
import { createValueStore, type ValueStore } from './value-store.ts'

interface ChapterLiveSnapshot {
  editorRef: RefObject<ChapterEditorHandle | null>
  selection: ValueStore<ProsePassage | undefined>
  caretWordIndex: ValueStore<number>
  wordCount: ValueStore<number>
  /** For `ChapterEditor`. */
  handleSelectionChange: (report: SelectionReport) => void
}

/** What the tools beside the editor read of it: the selection, the caret, the words. None of it draws the page anew. */
export function useChapterLiveSnapshot(): ChapterLiveSnapshot {
  const editorRef = useRef<ChapterEditorHandle>(null)
  const [selection] = useState(() => createValueStore<ProsePassage | undefined>(undefined))
  const [caretWordIndex] = useState(() => createValueStore(0))
  const [wordCount] = useState(() => createValueStore(0))
  const handleSelectionChange = useCallback(
    (report: SelectionReport) => {
      // Undefined keeps the last known index, while 0 is a real position and is stored. The
      // selection is set even when undefined, which clears it.
      if (report.caretWordIndex !== undefined) caretWordIndex.set(report.caretWordIndex)
      selection.set(report.selection)
    },
    [caretWordIndex, selection],
  )
  return { editorRef, selection, caretWordIndex, wordCount, handleSelectionChange }
}
