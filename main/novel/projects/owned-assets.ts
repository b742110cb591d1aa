import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { entityIdOf, type EntityTable, recordRaisedVersion } from '../../sync/outbox/index.ts'

/** The story assets that belong to this novel and are used by no other. */
export function listOwnedProjectAssetIds(connection: Connection, projectId: string): string[] {
  return connection
    .prepare(
      `SELECT id FROM assets
       WHERE deleted_at IS NULL
         AND (project_id = @projectId OR id IN (
           SELECT asset_id FROM project_assets
           WHERE project_id = @projectId AND link_type = 'owned' AND deleted_at IS NULL
         ))
         AND id NOT IN (
           SELECT asset_id FROM project_assets WHERE project_id <> @projectId AND deleted_at IS NULL
         )`,
    )
    .pluck()
    .all({ projectId }) as string[]
}

/** Deletes the novel's own assets with their links, and every relation and mention that names them or it. */
export function deleteProjectOwnedAssets(
  connection: Connection,
  projectId: string,
  now: number,
  env: Env = systemEnv,
): void {
  const owned = listOwnedProjectAssetIds(connection, projectId)
  if (owned.length === 0) return
  const scope = { projectId, now, owned: JSON.stringify(owned) }
  const isOwned = (column: string) => `${column} IN (SELECT value FROM json_each(@owned))`

  // When they were last changed stays known: by that a settlement sees what the author has set right.
  const tombstone = (table: EntityTable, condition: string) =>
    connection
      .prepare(
        `UPDATE ${table} SET deleted_at = @now, version = version + 1
         WHERE deleted_at IS NULL AND (${condition}) RETURNING *`,
      )
      .all(scope) as Record<string, unknown>[]

  const deleted: [EntityTable, Record<string, unknown>[]][] = [
    ['assets', tombstone('assets', isOwned('id'))],
    ['project_assets', tombstone('project_assets', isOwned('asset_id'))],
    [
      'asset_relation_changes',
      tombstone(
        'asset_relation_changes',
        `project_id = @projectId OR ${isOwned('source_asset_id')} OR ${isOwned('target_asset_id')}`,
      ),
    ],
    ['asset_mentions', tombstone('asset_mentions', `project_id = @projectId OR ${isOwned('asset_id')}`)],
  ]
  for (const [table, rows] of deleted) {
    for (const row of rows) recordRaisedVersion(connection, table, entityIdOf(table, row), 'delete', env)
  }
}
