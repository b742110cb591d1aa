// The outbox of cloud sync: every change of a synced row leaves a record here, in the same write.
export {
  getSyncCursor,
  METADATA_CURSOR_SCOPE,
  notePullProgress,
  readFeedAnew,
  RESTORE_CURSOR_SCOPE,
  upsertSyncCursor,
} from './cursors.ts'
export {
  callOffProjectDeletions,
  CLOUD_DELETION_STAGES,
  type CloudDeletion,
  type CloudDeletionReceipt,
  enqueueChapterDeletion,
  enqueueProjectDeletion,
  findPurgeStage,
  forgetCloudDeletion,
  forgetKnownCursors,
  hasDueCloudDeletions,
  listDueCloudDeletions,
  listLateCloudDeletions,
  listTextsToFree,
  noteTextRead,
  postponeCloudDeletion,
  recordCloudDeletionFailure,
  recordCloudDeletionReceipt,
  retryCloudDeletion,
  type TextToFree,
} from './content-deletions.ts'
export {
  countDeadOperations,
  coveredOperationIds,
  deferOperations,
  deleteOperations,
  dropSupersededOperations,
  dueOperationQuery,
  findNewestOperation,
  forgetEntityOperations,
  forgetKnownRowsOf,
  forgetProjectRows,
  hasDueMetadataOperations,
  holdOperations,
  listDueOperations,
  listOwedRowsOf,
  owesPlaces,
  markOperationsDead,
  reviveDeadOperations,
  type SyncOperation,
} from './delivery.ts'
export {
  entityIdOf,
  type EntityTable,
  keyConditionOf,
  keyValuesOf,
  METADATA_ENTITY_REGISTRY,
  SYNC_ENTITY_TABLES,
} from './entity-registry.ts'
export {
  classifyAbsentEntity,
  forgetKnownCopies,
  forgetKnownCopy,
  type KnownCopy,
  listLivingCopies,
  type LivingCopy,
  readKnownCopy,
  recordEntityAttempt,
  recordEntityConfirmation,
} from './evidence.ts'
export {
  bindVaultOwner,
  ensureLocalDevice,
  findDeviceId,
  getOrCreateDeviceId,
  getVaultOwner,
  isSyncOn,
  isSyncPaused,
} from './identity.ts'
export { noteEntityChange } from './news.ts'
export {
  queueSyncOperation,
  recordEntityCreate,
  recordEntityCreates,
  recordEntityRestore,
  recordEntityUpdate,
  recordLocalSyncOperation,
  recordRaisedVersion,
  recordSyncOperation,
  tombstoneEntity,
} from './recorders.ts'
export { computeSyncContentHash, type EntityPayload, snapshotEntityPayload } from './snapshot.ts'
export { reviveTakenAlong, type TakenAlong } from './taken-along.ts'
export {
  beginMediaDeletion,
  completeMediaDeletion,
  enqueueMediaObjectDeletion,
  hasUnfinishedMediaDeletion,
  listDueMediaDeletions,
  type MediaDeletion,
} from './media-deletions.ts'
export {
  countMediaUploadsByStatus,
  enqueueMediaUpload,
  failMediaUpload,
  finishMediaUpload,
  forgetMediaUpload,
  listPendingMediaUploads,
  listUploadsWithoutRoom,
  retryFailedMediaUploads,
  retryUploadsWithoutRoom,
  type WaitingUpload,
  wouldExceed,
} from './media-uploads.ts'
