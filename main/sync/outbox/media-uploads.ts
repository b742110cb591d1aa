import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { getAuthoritativeUsage, isThumbnailFilename, type MediaUpload } from '../../shell/index.ts'
import { releaseHeldOperations } from './delivery.ts'
import { cancelQueuedMediaDeletion } from './media-deletions.ts'

/**
 * Queues a picture for the account's object store, from anew if it was queued before. Belongs into the write
 * that first refers to it: no other device may learn of a picture that nobody will upload.
 */
export function enqueueMediaUpload(
  connection: Connection,
  { storageKey, cachePath, ext, contentHash, sizeBytes, contentType }: MediaUpload,
  env: Env = systemEnv,
): void {
  if (isThumbnailFilename(storageKey) || isThumbnailFilename(cachePath)) return
  cancelQueuedMediaDeletion(connection, storageKey)
  const now = env.now()
  connection
    .prepare(
      `INSERT OR REPLACE INTO media_upload_queue (
         storage_key, cache_path, ext, content_hash, size_bytes, content_type, created_at, updated_at
       ) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(storageKey, cachePath, ext, contentHash, sizeBytes, contentType, now, now)
}

export interface WaitingUpload extends Pick<MediaUpload, 'ext' | 'contentHash' | 'contentType'> {
  storageKey: string
}

export function listPendingMediaUploads(connection: Connection, limit: number): WaitingUpload[] {
  return connection
    .prepare(
      `SELECT storage_key AS storageKey, ext, content_hash AS contentHash, content_type AS contentType
       FROM media_upload_queue WHERE status = 'pending' ORDER BY created_at, storage_key LIMIT ?`,
    )
    .all(limit) as WaitingUpload[]
}

/** The sizes of the pictures that were given up because the cloud is full, the smallest first. */
export function listUploadsWithoutRoom(connection: Connection): number[] {
  return connection
    .prepare(
      `SELECT size_bytes FROM media_upload_queue WHERE status = 'failed' AND failure_code = 'storage-limit'
       ORDER BY size_bytes`,
    )
    .pluck()
    .all() as number[]
}

/** The picture is in the cloud, so the other computers may hear of it. */
export function finishMediaUpload(connection: Connection, storageKey: string, env: Env = systemEnv): void {
  connection
    .prepare("UPDATE media_upload_queue SET status = 'done', updated_at = ? WHERE storage_key = ?")
    .run(env.now(), storageKey)
  releaseHeldOperations(connection)
}

const MAX_UPLOAD_ATTEMPTS = 5

/** After some attempts the picture waits for its author, and what shows it goes without. */
export function failMediaUpload(
  connection: Connection,
  storageKey: string,
  failure: string,
  env: Env = systemEnv,
): void {
  const status = connection
    .prepare(
      `UPDATE media_upload_queue SET attempts = attempts + 1, failure_code = ?, updated_at = ?,
         status = iif(attempts + 1 < ${MAX_UPLOAD_ATTEMPTS}, 'pending', 'failed')
       WHERE storage_key = ? RETURNING status`,
    )
    .pluck()
    .get(failure, env.now(), storageKey)
  if (status === 'failed') releaseHeldOperations(connection)
}

/** A picture that nothing shows any more is not worth an upload, nor a complaint that it failed. */
export function forgetMediaUpload(connection: Connection, storageKey: string): void {
  connection.prepare('DELETE FROM media_upload_queue WHERE storage_key = ?').run(storageKey)
}

export function countMediaUploadsByStatus(
  connection: Connection,
  status: 'pending' | 'failed' | 'done',
): number {
  return connection
    .prepare('SELECT count(*) FROM media_upload_queue WHERE status = ?')
    .pluck()
    .get(status) as number
}

const RETRY = `UPDATE media_upload_queue SET status = 'pending', attempts = 0, failure_code = NULL, updated_at = ?
  WHERE status = 'failed'`

/** Lets every upload that was given up start over, and answers how many those are. */
export const retryFailedMediaUploads = (connection: Connection, env: Env = systemEnv): number =>
  connection.prepare(RETRY).run(env.now()).changes

/** The cloud was full, and now it has room. What else was given up waits for its author. */
export function retryUploadsWithoutRoom(connection: Connection, env: Env = systemEnv): void {
  connection.prepare(`${RETRY} AND failure_code = 'storage-limit'`).run(env.now())
}

function pendingUploadBytes(connection: Connection): number {
  return connection
    .prepare("SELECT coalesce(sum(size_bytes), 0) FROM media_upload_queue WHERE status = 'pending'")
    .pluck()
    .get() as number
}

/**
 * Whether the account's cloud storage has no room for `size` more bytes, once all that waits is there. While
 * the backend has not said how much there is, it has room: the upload itself will tell.
 */
export function wouldExceed(connection: Connection, size: number): boolean {
  const usage = getAuthoritativeUsage()
  if (!usage || usage.storageLimitBytes <= 0) return false
  return usage.storageUsedBytes + pendingUploadBytes(connection) + size > usage.storageLimitBytes
}
