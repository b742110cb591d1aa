// What a deleted chapter leaves behind: a copy that can be restored, and the facts that go with it.
export { captureChapterRecovery, type ChapterRecoveryPackage } from './capture.ts'
export { captureRecoveryGraph, CHAPTER_LEDGER_TABLES, retractChapterOwnedGraph } from './owned-graph.ts'
