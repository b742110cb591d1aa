// The chapters of a novel: their order, their plans, and how far the story ledger knows them. Their text
// belongs to their documents.
export { hashChapterContent, MAY_HOLD_WORDS, NO_TEXT } from './chapter-row.ts'
export { deleteChaptersInTransaction } from './delete-chapters.ts'
export { registerChapterHandlers } from './handlers.ts'
export { mendChapterOrder } from './numbering.ts'
export {
  BEGINNING,
  beforePlace,
  type ChapterPlace,
  comparePlaces,
  isBefore,
  latestFirst,
  placeBehind,
  placeColumns,
  placeOfNumber,
  placeOf,
} from './place.ts'
export { getChapter, listChapters, listLatestChapters, readChapter, requireChapter } from './read-chapters.ts'
export {
  invalidateChapterStorySync,
  listRecentUnsyncedChaptersBefore,
  markChapterSynced,
  type DanglingLedger,
  readDanglingLedgerForChapter,
} from './settlement.ts'
export {
  assertChapterWriteBaseline,
  CHAPTER_STALE_WRITE_CODE,
  createChapter,
  createChapters,
  setChapterPov,
  StaleChapterWriteError,
  updateChapter,
} from './write-chapter.ts'
