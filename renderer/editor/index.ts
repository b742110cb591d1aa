// The editor of a chapter: its paper, the way of its text to the disk, and what the room around it reads.
export { ChapterEditor, type ChapterEditorProps } from './chapter-editor.tsx'
export type { ChapterSaveStatus } from './connection/outbox.ts'
export { saveChapter } from './connection/outbox.ts'
export { dropKeptText, type KeptText, readKeptTexts } from './connection/kept-text.ts'
export { PROSE_SCROLL_CLASS, useFooterDrawer } from './frame/use-footer-drawer.ts'
export { WritingFrame } from './frame/writing-frame.tsx'
export { WritingNavigator } from './frame/writing-navigator.tsx'
export { PROSE_FONT_SIZES, PROSE_FONTS } from './prose/typography.ts'
export { documentRevision } from './prose/whole-document.ts'
export { type ChapterEditorChange, readChapterEditorChange } from './prose/change.ts'
export type { AnchorRect, ChapterEditorHandle, WholeDocumentReplacement } from './place/editor-handle.tsx'
export type { SelectionReport } from './place/selection-report.tsx'
export type { SelectionToken, TextRange } from './place/text-range.ts'
export { clearHighlight, installHighlight } from './place/highlight.ts'
export { collectTextSpans, computeMentionOccurrences, domRange } from './place/rendered-text.ts'
export { locateMentionText, revealRange } from './place/reveal.ts'
export { collectMatchesFromTexts, matchDomRange, revealMatch, type SearchMatch } from './place/search.ts'
export { buildContextWindow, type ContextWindow } from './place/context-window.ts'
export { type SaveState } from './workspace/save-state.ts'
export { createCaretWordIndexStore, type NumberStore } from './workspace/number-store.ts'
export { type ChapterDurability, useChapterDurability } from './workspace/use-chapter-durability.ts'
export {
  type ChapterLiveSnapshot,
  type ChapterSelection,
  useChapterLiveSnapshot,
} from './workspace/use-chapter-live-snapshot.ts'
export { acceptRewrite } from './workspace/accept-rewrite.ts'
export { getNextChapterIdAfterDelete } from './workspace/next-chapter.ts'
