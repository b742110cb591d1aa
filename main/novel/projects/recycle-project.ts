import { IPC_ERROR_TOKENS } from '../../../shared/requests/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type Connection, type Env, runInTransaction, systemEnv } from '../../runtime/index.ts'
import { recordRaisedVersion, reviveTakenAlong } from '../../sync/outbox/index.ts'
import { requireProjectId } from '../given-values.ts'
import { novelPorts } from '../ports.ts'
import { callOffPurge } from '../purge/unfinished-purges.ts'
import { retractChapterOwnedGraph } from '../recovery/owned-graph.ts'
import { deleteProjectOwnedAssets } from './owned-assets.ts'
import { isLiveProject } from './read-projects.ts'

/**
 * Moves a novel to the recycle bin. Its chapters, volumes and story stay as they are, so that a restore brings back all of
 * it, and with it the assets that were deleted along.
 */
export function deleteProject(
  connection: Connection,
  input: string | { id: string; deleteAssociatedAssets?: boolean },
  env: Env = systemEnv,
): { ok: true } {
  const { id: givenId, deleteAssociatedAssets = false } = typeof input === 'string' ? { id: input } : input
  const id = requireProjectId(givenId)
  if (!isLiveProject(connection, id)) return { ok: true }
  return runInTransaction(connection, () => {
    const now = env.now()
    connection
      .prepare(
        'UPDATE projects SET deleted_at = @now, updated_at = @now, version = version + 1 WHERE id = @id',
      )
      .run({ id, now })
    if (deleteAssociatedAssets) deleteProjectOwnedAssets(connection, id, now, env)
    recordRaisedVersion(connection, 'projects', id, 'delete', env)
    return { ok: true }
  })
}

export function restoreProject(connection: Connection, givenId: string, env: Env = systemEnv): { ok: true } {
  const id = requireProjectId(givenId)
  const stored = connection
    .prepare('SELECT deleted_at, permanently_deleted FROM projects WHERE id = ?')
    .get(id) as { deleted_at: number | null; permanently_deleted: number } | undefined
  if (!stored || stored.permanently_deleted) throw new AppIpcError('NOT_FOUND', IPC_ERROR_TOKENS.notFound)
  if (stored.deleted_at === null) return { ok: true }
  return runInTransaction(connection, () => {
    // From now on a deletion that another device made before this restore is ignored when it arrives.
    connection
      .prepare(
        `UPDATE projects SET deleted_at = NULL, updated_at = ?, last_restored_version = version + 1,
           version = version + 1
         WHERE id = ?`,
      )
      .run(env.now(), id)
    recordRaisedVersion(connection, 'projects', id, 'restore', env)
    const deletion = { table: 'projects' as const, id, deletedAt: stored.deleted_at! }
    const revived = reviveTakenAlong(connection, deletion, () => 'restore', env)
    if (revived.length > 0) {
      // Other computers may have deleted a chapter since, and with it what it told.
      const dead = connection.prepare(
        'SELECT id FROM chapters WHERE project_id = ? AND deleted_at IS NOT NULL',
      )
      for (const chapterId of dead.pluck().all(id) as string[])
        retractChapterOwnedGraph(connection, chapterId, env)
      novelPorts.rebuildStoryProjections(connection, id)
    }
    // Its conversations may have been ended for a deletion that failed.
    callOffPurge(connection, id)
    return { ok: true }
  })
}
