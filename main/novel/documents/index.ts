// Chapter bodies: one document per chapter, one way to write it, and nothing acknowledged is ever lost.
export { alignLines } from './body/align-lines.ts'
export { base64ToBytes, bytesToBase64, bytesToU8, sha256 } from './body/bytes.ts'
export { withoutStrangeIndents } from './body/layout.ts'
export {
  calculateChapterWordCount,
  createLexicalContentFromPlainText,
  emptyChapterYjsState,
  type FinishedBody,
  finishedBodyOf,
  projectYjsState,
  seedYjsStateFromContent,
  isApplicable,
} from './body/states.ts'
export {
  discardUnpushedFolded,
  exceedsJournalBounds,
  measureChapterJournal,
  pickDiscardTarget,
  pruneSyncedFolded,
  trimChapterJournalToBounds,
} from './journal/bounds.ts'
export { journalFinishedBody, purgeChapterYjsLocal, writeCheckpoint } from './journal/checkpoint.ts'
export {
  appendJournal,
  hasUnfoldedJournal,
  isLiveChapter,
  listChaptersWithUnfoldedJournal,
  listPushPending,
  listReplayJournal,
} from './journal/journal.ts'
export { bumpBodyRevision, getBodyRevision } from './journal/revision.ts'
export { getChapterSyncTimes, getSyncState, noteInStream, upsertSyncState } from './journal/sync-state.ts'
export {
  accessToWords,
  disposeChapterDocumentServices,
  getChapterCollabRegistry,
  getChapterDurability,
  requireChapterDocumentService,
  requireCloudTexts,
  tryGetChapterDurability,
} from './account.ts'
export {
  setChapterTombstoneHandler,
  setChapterYjsPushSignal,
  signalChapterTombstone,
  signalChapterYjsPush,
} from './connections/cloud-slots.ts'
export { buildChapterSyncStatus } from './connections/sync-status.ts'
export type { ChapterCollabRegistry } from './connections/registry.ts'
export { awaitChapterTexts, fetchChapterTexts, fetchTextsBefore, noteAwaitedLength } from './cloud/awaited.ts'
export type { CloudPage } from './cloud/page.ts'
export { type HalfReadStream, readToEnd, standsAlone } from './cloud/take-in.ts'
export { forgetCloudTexts, hasUnsentText, type UnsettledUpdate } from './cloud/unsettled.ts'
export { type ChapterUpdateSource, findProseBaselineConflict, ProseBaselineConflict } from './live/commit.ts'
export type {
  ChapterDocuments,
  ChapterProse,
  CloudTexts,
  LiveChapterBody,
  ProseEditInput,
} from './live/contract.ts'
export { chapterDocumentSteps } from './steps.ts'
