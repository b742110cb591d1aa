// A novel with its story world in one answer, for the pages that open with it.
export { registerSnapshotHandlers } from './handlers.ts'
export { getNovelWorkspaceSnapshot } from './novel-snapshot.ts'
export { getWritingWorkspaceSnapshot } from './writing-snapshot.ts'
