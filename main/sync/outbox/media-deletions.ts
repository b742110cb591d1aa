import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { getVaultOwner } from './identity.ts'

/**
 * Queues the deletion of an object that nothing refers to any more; one unfinished deletion of an object is enough. It waits for
 * sync to be on, and for all that shows pictures to be the same here and in the cloud.
 */
export function enqueueMediaObjectDeletion(
  connection: Connection,
  { storageKey }: { storageKey: string },
  env: Env = systemEnv,
): void {
  const owner = getVaultOwner(connection)
  if (owner === null) return
  connection
    .prepare(
      `INSERT INTO cloud_deletion_outbox (id, owner_user_id, kind, dedupe_key, created_at)
       VALUES (?, ?, 'media_object', ?, ?)
       ON CONFLICT (owner_user_id, kind, dedupe_key) WHERE cloud_stage <> 'complete' DO NOTHING`,
    )
    .run(env.uuid(), owner, storageKey, env.now())
}

export interface MediaDeletion {
  id: string
  storageKey: string
  attempts: number
}

export function listDueMediaDeletions(
  connection: Connection,
  { owner, now, limit }: { owner: string; now: number; limit: number },
): MediaDeletion[] {
  return connection
    .prepare(
      `SELECT id, dedupe_key AS storageKey, attempts FROM cloud_deletion_outbox
       WHERE owner_user_id = ? AND kind = 'media_object' AND cloud_stage <> 'complete' AND next_attempt_at <= ?
       ORDER BY next_attempt_at, created_at, id LIMIT ?`,
    )
    .all(owner, now, limit) as MediaDeletion[]
}

export function hasUnfinishedMediaDeletion(connection: Connection, storageKey: string): boolean {
  const find = `SELECT 1 FROM cloud_deletion_outbox
    WHERE kind = 'media_object' AND dedupe_key = ? AND cloud_stage <> 'complete'`
  return connection.prepare(find).get(storageKey) !== undefined
}

/** Called before the cloud hears of it: what it has begun it ends, and whoever wants the object again waits for that. */
export function beginMediaDeletion(connection: Connection, storageKey: string): void {
  connection
    .prepare(
      `UPDATE cloud_deletion_outbox SET cloud_stage = 'media_gc_pending'
       WHERE kind = 'media_object' AND dedupe_key = ? AND cloud_stage = 'queued'`,
    )
    .run(storageKey)
}

/** Nobody has to know afterwards that there was a picture. */
export function completeMediaDeletion(connection: Connection, storageKey: string): void {
  connection
    .prepare("DELETE FROM cloud_deletion_outbox WHERE kind = 'media_object' AND dedupe_key = ?")
    .run(storageKey)
}

/** The object is wanted again. A deletion that was already sent goes on, and the upload waits for its end. */
export function cancelQueuedMediaDeletion(connection: Connection, storageKey: string): void {
  connection
    .prepare(
      `DELETE FROM cloud_deletion_outbox
       WHERE kind = 'media_object' AND dedupe_key = ? AND cloud_stage = 'queued'`,
    )
    .run(storageKey)
}
