// What of a book is in memory alone, and what of a run that reads one may be stored.
export {
  dropHeldValues,
  heldValues,
  listReadTogether,
  OVERLAP,
  readTextsOf,
  rememberReadText,
} from './held-values.ts'
export { weighOwnWords } from './own-words.ts'
export { DECONSTRUCT, isDeconstructing, isResearchRun, markResearchRun, seesBook } from './research-runs.ts'
export { NO_ROOM, whatMayBeStored } from './what-may-be-stored.ts'
