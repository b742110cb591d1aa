import { listConversationsOfPurges } from '../../../novel/index.ts'
import { type Connection, runInTransaction } from '../../../runtime/index.ts'
import { deleteHelpersOf, hasHelperAtWork } from '../helpers.ts'
import { applyPitchBriefSessionDeletion } from '../pitch/briefs.ts'
import { forgetNotificationsOfGoneRuns } from '../runs/notification.ts'
import { listSessionIdsWithUnfinishedWork } from './unfinished-work.ts'

/**
 * A conversation and those of the subagents that it sent out are one tree: they end and are deleted together. Whoever
 * deletes one withdraws its right to write first, so that no tool that is still at work leaves anything behind.
 */
export const listSessionTree = (connection: Connection, sessionId: string): string[] =>
  connection
    .prepare(
      `WITH RECURSIVE tree(id) AS (
         SELECT ?
         UNION SELECT s.id FROM ai_assistant_sessions s JOIN tree ON s.parent_session_id = tree.id
       )
       SELECT id FROM tree`,
    )
    .pluck()
    .all(sessionId) as string[]

/** The conversations of a novel that no other one of it has started. */
export const listProjectSessionRoots = (connection: Connection, projectId: string): string[] =>
  connection
    .prepare(
      `SELECT id FROM ai_assistant_sessions s WHERE project_id = @projectId AND NOT EXISTS (
         SELECT 1 FROM ai_assistant_sessions p WHERE p.id = s.parent_session_id AND p.project_id = @projectId)`,
    )
    .pluck()
    .all({ projectId }) as string[]

export function listLivingSessionRoots(connection: Connection, projectId: string): string[] {
  const isLiving = connection
    .prepare('SELECT revoked_at IS NULL FROM ai_assistant_sessions WHERE id = ?')
    .pluck()
  return listProjectSessionRoots(connection, projectId).filter((id) => isLiving.get(id) === 1)
}

/** From now on its runs may not write, and no list shows it. */
export function revokeSessionTree(connection: Connection, sessionId: string, now: number): string[] {
  const tree = listSessionTree(connection, sessionId)
  const revoke = connection.prepare(
    `UPDATE ai_assistant_sessions
     SET revoked_at = @now, active_plan_json = NULL, active_plan_chapter_id = NULL, updated_at = @now
     WHERE id = @id`,
  )
  for (const id of tree) revoke.run({ id, now })
  return tree
}

/** For conversations that were to go with their novel, which stays. */
export function reviveSessionTrees(connection: Connection, sessionIds: readonly string[]): void {
  const revive = connection.prepare('UPDATE ai_assistant_sessions SET revoked_at = NULL WHERE id = ?')
  for (const id of sessionIds.flatMap((root) => listSessionTree(connection, root))) revive.run(id)
}

/** Only for a tree that was revoked. What hangs on its rows by a key goes with them. */
export function deleteSessionTree(connection: Connection, sessionId: string): number {
  const tree = JSON.stringify(listSessionTree(connection, sessionId))
  const within = '(SELECT value FROM json_each(@tree))'
  const remove = (sql: string) => connection.prepare(`DELETE FROM ${sql}`).run({ tree }).changes
  return runInTransaction(connection, () => {
    applyPitchBriefSessionDeletion(connection, listSessionTree(connection, sessionId))
    deleteHelpersOf(connection, tree)
    remove(`tool_write_receipts
            WHERE run_id IN (SELECT id FROM ai_assistant_runs WHERE session_id IN ${within})`)
    remove(`agent_domain_operations WHERE session_id IN ${within}`)
    const deleted = remove(`ai_assistant_sessions WHERE id IN ${within}`)
    forgetNotificationsOfGoneRuns(connection)
    return deleted
  })
}

/** Inside the transaction that deletes the novel. */
export function deleteRevokedProjectSessions(connection: Connection, projectId: string): void {
  const isRevoked = connection
    .prepare('SELECT revoked_at IS NOT NULL FROM ai_assistant_sessions WHERE id = ?')
    .pluck()
  for (const root of listProjectSessionRoots(connection, projectId)) {
    if (!listSessionTree(connection, root).every((id) => isRevoked.get(id) === 1))
      throw new Error('Project gained an unrevoked session; retry purge.')
    deleteSessionTree(connection, root)
  }
}

interface SessionNode {
  id: string
  parentId: string | null
  isPinned: number
  isRevoked: number
  hostedBatchId: string | null
  isBusy: number
}

/**
 * Keeps the conversations that were used last, whatever the clock said then, and of the others those that are pinned, at work
 * or hold unfinished work. Answers how many rows went. What was revoked, or served a batch of an earlier version, goes in any
 * case: nobody writes on in it.
 */
export function enforceAiSessionLimit(connection: Connection, limit: number, now: number): number {
  const nodes = connection
    .prepare(
      `SELECT id, parent_session_id AS parentId, pinned_at IS NOT NULL AS isPinned,
         revoked_at IS NOT NULL AS isRevoked, hosted_batch_id AS hostedBatchId,
         EXISTS (SELECT 1 FROM ai_assistant_runs r
           WHERE r.session_id = s.id AND r.status IN ('running', 'waiting_user'))
         OR ${hasHelperAtWork('s.id')} AS isBusy
       FROM ai_assistant_sessions s WHERE deconstruction_task_id IS NULL
       ORDER BY coalesce((SELECT max(rowid) FROM ai_assistant_runs WHERE session_id = s.id), 1e18) DESC, rowid DESC`,
    )
    .all() as SessionNode[]
  const nodeOf = new Map(nodes.map((node) => [node.id, node]))
  const unfinished = listSessionIdsWithUnfinishedWork(connection)
  const mayComeBack = listConversationsOfPurges(connection)
  const trees = nodes
    .filter(({ parentId }) => parentId === null)
    .map(({ id }) => {
      const members = listSessionTree(connection, id)
      const tree = members.flatMap((member) => nodeOf.get(member) ?? [])
      return {
        id,
        isLeftOver: tree.some(({ isRevoked, hostedBatchId }) => isRevoked || hostedBatchId),
        mayGo:
          !members.some((member) => mayComeBack.has(member)) &&
          !tree.some(({ isPinned, isBusy }) => isPinned || isBusy),
        holdsWork: members.some((member) => unfinished.has(member)),
      }
    })
  const living = trees.filter(({ isLeftOver }) => !isLeftOver)
  const overflow = limit > 0 && Number.isFinite(limit) ? Math.max(0, living.length - limit) : 0
  // One that was just made stands first, and its first message is still to come.
  const oldest = living
    .slice(1)
    .filter(({ mayGo, holdsWork }) => mayGo && !holdsWork)
    .toReversed()
  const leaving = [
    ...trees.filter(({ isLeftOver, mayGo }) => isLeftOver && mayGo),
    ...oldest.slice(0, overflow),
  ]
  return leaving.reduce((count, { id }) => {
    revokeSessionTree(connection, id, now)
    return count + deleteSessionTree(connection, id)
  }, 0)
}
