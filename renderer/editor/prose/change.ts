/*
 * Reads the chapter's plain text and selection together, within a read or update of the editor.
 */
import { $getRoot, $getSelection, $isRangeSelection } from 'lexical'
import { $selectionTextNodeRange, type TextRange } from '../place/text-range.ts'

interface ChapterEditorChange {
  plainText: string
  selectionText: string
  /**
   * In text offsets, not places in `plainText`: with paragraphs '甲' and '乙', '乙' starts at 1 here
   * and at 3 there. Missing without selected text, or when an end is not in a text.
   */
  range?: TextRange
}

/** What the editor shows now, and what is selected in it. */
export function readChapterEditorChange(): ChapterEditorChange {
  const selection = $getSelection()
  const selectionText = $isRangeSelection(selection) ? selection.getTextContent() : ''
  return {
    plainText: $getRoot().getTextContent(),
    selectionText,
    range: selectionText === '' ? undefined : $selectionTextNodeRange(selection),
  }
}
