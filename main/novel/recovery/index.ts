// What a deleted chapter or volume leaves behind: a copy that can be restored, and the facts that go with it.
export {
  addFactsToChapterRecovery,
  addToChapterRecovery,
  captureChapterRecovery,
  type ChapterRecoveryPackage,
  hasChapterRecovery,
  reviveChapter,
} from './capture.ts'
export { copyIdOf, listCopiesToHandOver, noteHandedOver, noteRestoredElsewhere } from './copies.ts'
export { registerRecoveryHandlers } from './handlers.ts'
export { closeGap, readNeighbours } from './neighbours.ts'
export {
  captureRecoveryGraph,
  CHAPTER_LEDGER_TABLES,
  readFactsToldBy,
  retractChapterOwnedGraph,
  wentWithChapter,
} from './owned-graph.ts'
export {
  listChapterRecovery,
  listVolumeRecovery,
  presentAssetId,
  presentChapterId,
  previewChapterRecovery,
  purgeChapterRecovery,
  sweepExpiredChapterRecovery,
} from './packages.ts'
export { restoreChapterRecovery } from './restore-chapter.ts'
export { restoreVolumePackage } from './restore-volume.ts'
export { captureVolumeRecovery, reviveVolume } from './volumes.ts'
