// The story world: who is where, who knows what, and which promise is still open, at any chapter of the book.
export * from './assets/index.ts'
export {
  type ChapterAnchorRow,
  findChapterAnchorRow,
  getWritingFrontierOrder,
  resolveChapterAnchor,
  resolveFrontierChapter,
} from './facts/index.ts'
export * from './events/index.ts'
export * from './ledger/index.ts'
export {
  findProjectAsset,
  findProjectCharacter,
  isAssetVisibleInProject,
  type ProjectAsset,
  selectInProject,
} from './membership.ts'
export * from './memories/index.ts'
export * from './mentions/index.ts'
export { comparableName, holdsWords } from './names.ts'
export * from './plotlines/index.ts'
export * from './scene/index.ts'
export * from './settlement/index.ts'
export { parseTags } from './tags.ts'
export { storySubsystem } from './subsystem.ts'
export * from './timeline/index.ts'
