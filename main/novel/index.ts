// A novel and everything that makes it up: the stores that every subject after this one reads and writes.
export * from './chapters/index.ts'
export * from './covers/index.ts'
export * from './documents/index.ts'
export { requireText } from './given-values.ts'
export { removeUnfinishedExports } from './export/index.ts'
export * from './goals/index.ts'
export * from './ledger-ids.ts'
export { parseReferenceInWorker } from './import/index.ts'
export * from './open-state/index.ts'
export * from './outline/index.ts'
export {
  type ChapterReview,
  connectNovelPorts,
  novelPorts,
  type NovelPorts,
  type ProposedFinding,
  type TextUse,
} from './ports.ts'
export * from './projects/index.ts'
export * from './purge/index.ts'
export * from './recovery/index.ts'
export * from './revisions/index.ts'
export { novelSubsystem } from './subsystem.ts'
