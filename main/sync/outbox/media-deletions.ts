import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { getVaultOwner, isSyncOn } from './identity.ts'

/**
 * Queues the deletion of an object that nothing refers to any more, and answers whether it did: while sync is off, what is
 * done here concerns this computer alone, and one unfinished deletion of an object is enough.
 */
export function enqueueMediaObjectDeletion(
  connection: Connection,
  { storageKey }: { storageKey: string },
  env: Env = systemEnv,
): boolean {
  const owner = getVaultOwner(connection)
  if (owner === null || !isSyncOn(connection)) return false
  const { changes } = connection
    .prepare(
      `INSERT INTO cloud_deletion_outbox (id, owner_user_id, kind, dedupe_key, created_at)
       VALUES (?, ?, 'media_object', ?, ?)
       ON CONFLICT (owner_user_id, kind, dedupe_key) WHERE cloud_stage <> 'complete' DO NOTHING`,
    )
    .run(env.uuid(), owner, storageKey, env.now())
  return changes > 0
}

export function listQueuedMediaDeletions(connection: Connection, owner: string, limit: number): string[] {
  return connection
    .prepare(
      `SELECT dedupe_key FROM cloud_deletion_outbox
       WHERE owner_user_id = ? AND kind = 'media_object' AND cloud_stage <> 'complete' ORDER BY created_at, id LIMIT ?`,
    )
    .pluck()
    .all(owner, limit) as string[]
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
