// The story world: who is where, who knows what, and which promise is still open, at any chapter of the book.
export * from './assets/index.ts'
export * from './ledger/index.ts'
export {
  findProjectAsset,
  findProjectCharacter,
  isAssetVisibleInProject,
  type ProjectAsset,
} from './membership.ts'
export * from './memories/index.ts'
export { storySubsystem } from './subsystem.ts'
