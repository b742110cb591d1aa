// The books that authors bring to be taken apart: who they are, and what of their texts a run may read.
export { registerBookHandlers } from './handlers.ts'
export {
  claimRunImportMaterial,
  dropRevisionTexts,
  hasRunImportMaterial,
  readRunImportChapter,
  releaseRunImportMaterials,
} from './held-texts.ts'
export { getReferenceSource, listReferenceSources, writeReferenceRevision } from './library.ts'
export { readReferencePassage, readTaskPassage, readTaskSource, type TaskSource } from './passages.ts'
export { clearReferenceStages } from './staging.ts'
