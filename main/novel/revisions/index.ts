// Copies of a chapter's text from before something replaced it, and the way back to one of them.
export { registerRevisionHandlers } from './handlers.ts'
export { writeOverLatestText } from './latest-text.ts'
export { refuseRevisionRestore, restoreChapterRevision } from './restore.ts'
export { listChapterRevisions, snapshotChapterRevision } from './copies.ts'
export { readRevision, RevisionNotFoundError, RevisionRestoreConflictError } from './revisions.ts'
