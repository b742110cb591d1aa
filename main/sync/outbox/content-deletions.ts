import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { getVaultOwner } from './identity.ts'

/**
 * Queues the deletion of a novel's copy in the cloud, in the transaction that deletes the novel here, and answers
 * whether it did: nothing of data that no cloud sync has claimed can be in the cloud.
 */
export function enqueueProjectDeletion(
  connection: Connection,
  { projectId, expectedVersion }: { projectId: string; expectedVersion: number },
  env: Env = systemEnv,
): boolean {
  const owner = getVaultOwner(connection)
  if (owner === null) return false
  const channel = connection
    .prepare(
      `SELECT dataset_incarnation AS incarnation, iif(handshake_required, NULL, sync_generation) AS generation
       FROM account_sync_state WHERE owner_user_id = ? AND channel = 'metadata'`,
    )
    .get(owner) as { incarnation: string; generation: number | null } | undefined
  const generation = channel?.generation ?? null
  const { changes } = connection
    .prepare(
      `INSERT INTO cloud_deletion_outbox (
         id, owner_user_id, kind, dedupe_key, payload_json, expected_version, dataset_incarnation,
         metadata_generation, existing_tombstone_only, display_title, created_at
       ) VALUES (
         @id, @owner, 'project', @projectId, @payload, @expectedVersion, @incarnation,
         @generation, @tombstoneOnly, coalesce((SELECT title FROM projects WHERE id = @projectId), ''), @now
       ) ON CONFLICT (owner_user_id, kind, dedupe_key) WHERE cloud_stage <> 'complete' DO NOTHING`,
    )
    .run({
      id: env.uuid(),
      owner,
      projectId,
      payload: JSON.stringify({ projectId }),
      expectedVersion,
      incarnation: channel?.incarnation ?? '',
      generation,
      // The cloud has not heard of the tombstone yet, or keeps another count of versions.
      tombstoneOnly: generation === null || expectedVersion === 0 ? 1 : 0,
      now: env.now(),
    })
  return changes > 0
}
