// The pictures that novels and assets show: how one becomes a cover, and how it goes when nothing shows it.
export { removePreviousOwnedCover, runCoverCommit } from './commit-cover.ts'
export { registerCoverHandlers } from './handlers.ts'
export { withMediaObjectOperation } from './object-operations.ts'
export {
  countPointerReferences,
  deleteMediaIfUnreferenced,
  planPointerReclamation,
  reclaimLocalMediaIfUnreferenced,
} from './reclaim.ts'
