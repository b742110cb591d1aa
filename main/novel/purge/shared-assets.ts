import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { recordRaisedVersion } from '../../sync/outbox/index.ts'

/**
 * Gives assets that other novels use a new home before theirs is deleted. An event among them no longer belongs to
 * the chapter that told it: that one goes.
 */
export function preserveSharedProjectAssets(
  connection: Connection,
  projectId: string,
  env: Env = systemEnv,
): void {
  const shared = connection
    .prepare(
      `SELECT assets.id, min(links.project_id) AS home FROM assets
       JOIN project_assets AS links ON links.asset_id = assets.id
         AND links.project_id <> assets.project_id AND links.deleted_at IS NULL
       WHERE assets.project_id = ? AND assets.deleted_at IS NULL GROUP BY assets.id`,
    )
    .all(projectId) as { id: string; home: string }[]
  const move = connection.prepare(
    'UPDATE assets SET project_id = ?, updated_at = ?, version = version + 1 WHERE id = ?',
  )
  const release = connection.prepare(
    `UPDATE asset_event_details SET source_chapter_id = NULL, updated_at = ?, version = version + 1
     WHERE asset_id = ? AND source_chapter_id IS NOT NULL`,
  )
  for (const { id, home } of shared) {
    move.run(home, env.now(), id)
    recordRaisedVersion(connection, 'assets', id, 'update', env)
    if (release.run(env.now(), id).changes > 0) {
      recordRaisedVersion(connection, 'asset_event_details', id, 'update', env)
    }
  }
}
