// How the story world keeps facts: where they are read from, how they are written, and which of them hold there.
export {
  ChapterAnchorNotFoundError,
  type ChapterAnchorRow,
  findChapterAnchorRow,
  getWritingFrontierOrder,
  HOLDS_TEXT,
  requireEntryOrder,
  resolveChapterAnchor,
  resolveFrontierChapter,
  resolveRecordAnchor,
} from './anchors.ts'
export {
  type ChapterPlaces,
  foldRecords,
  inStoryOrder,
  type LedgerRow,
  readChapterPlaces,
  type Reading,
} from './fold.ts'
export {
  awarenessChangeId,
  claimId,
  plotlineEffectId,
  relationChangeId,
  stanceChangeId,
  stateDeltaId,
} from './record-ids.ts'
export { requireLiveProject, requireSourceChapter, requireStoredNovel, retractLedgerRow } from './record.ts'
