import { deleteSessionTree, endAgentCommand, revokeSessionTree } from '../../assistant/record/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type Connection, systemEnv } from '../../runtime/index.ts'
import { DECONSTRUCT } from '../material/index.ts'
import { listUnfinishedTasks } from '../tasks/index.ts'

/** In an order in which no row is left behind that another one names. */
const TASK_TABLES = [
  'deconstruction_template_staging',
  'deconstruction_reading_groups',
  'deconstruction_notes',
  'deconstruction_syntheses',
  'deconstruction_read_grants',
  'deconstruction_attempts',
  'deconstruction_units',
  'deconstruction_acquired_chapters',
  'deconstruction_acquisitions',
  'research_read_spans',
]

/** Drafts of a task's report, and with `publicationOnly` no other document that it has begun. */
export function deleteResearchDocumentDrafts(
  connection: Connection,
  taskId: string,
  publicationOnly = false,
): void {
  connection.prepare('DELETE FROM research_analysis_drafts WHERE task_id = ?').run(taskId)
  const folder = `app://research/${encodeURIComponent(taskId)}/${publicationOnly ? 'publication/' : ''}`
  connection
    .prepare('DELETE FROM agent_document_drafts WHERE substr(target_path, 1, length(@folder)) = @folder')
    .run({ folder })
}

/** A task whose runs have not ended yet can't be taken apart. */
export function requireDrained(connection: Connection, taskIds: readonly string[], message: string): void {
  const isHeld = connection
    .prepare(
      `SELECT 1 FROM deconstruction_tasks
       WHERE lease_token IS NOT NULL AND id IN (SELECT value FROM json_each(?)) LIMIT 1`,
    )
    .get(JSON.stringify(taskIds))
  if (isHeld) throw new AppIpcError('CONFLICT', message)
}

/** Leaves of a task only that there was one. The conversation in which its book was read belongs to the author and stays. */
export function emptyTask(connection: Connection, taskId: string, reason: string): void {
  deleteSessions(connection, 'SELECT id FROM ai_assistant_sessions WHERE deconstruction_task_id = ?', taskId)
  for (const table of TASK_TABLES) connection.prepare(`DELETE FROM ${table} WHERE task_id = ?`).run(taskId)
  deleteResearchDocumentDrafts(connection, taskId)
  connection
    .prepare(
      `UPDATE deconstruction_tasks SET config_json = '{}', plan_json = NULL, reason = @reason,
         finished_at = coalesce(finished_at, @now) WHERE id = @taskId`,
    )
    .run({ taskId, reason, now: systemEnv.now() })
  endDeconstruction(connection, taskId)
}

/** No report can end the command any more, and as long as it holds, each file is taken for a book and no novel begins. */
function endDeconstruction(connection: Connection, taskId: string): void {
  const sessionId = connection
    .prepare(
      `SELECT o.session_id FROM research_run_owners o JOIN deconstruction_tasks t ON t.id = o.task_id
       WHERE t.id = ? AND t.report_revision_id IS NULL AND t.template_id IS NULL`,
    )
    .pluck()
    .get(taskId) as string | undefined
  if (sessionId !== undefined && listUnfinishedTasks(connection, sessionId).length === 0)
    endAgentCommand(connection, sessionId, DECONSTRUCT)
}

/** Conversations that served a task alone, as earlier versions had them. */
export function deleteSessions(connection: Connection, select: string, taskId: string): void {
  for (const id of connection.prepare(select).pluck().all(taskId) as string[]) {
    revokeSessionTree(connection, id, systemEnv.now())
    deleteSessionTree(connection, id)
  }
}
