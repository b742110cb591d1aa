/*
 * Removes a task's materials or a report in two steps that meet in a job row. The fence step hides
 * the thing and sets its job to 'pending'. The finish step does nothing without such a job, throws
 * while a run still holds the task, and otherwise clears the rows and sets the job to 'completed'.
 * A finish refused for a held task has changed nothing, so it can be called again later.
 */
import { AppIpcError } from '../../ipc/index.ts'
import { type Connection, noteChange, systemEnv } from '../../runtime/index.ts'
import { deleteResearchDocumentDrafts, deleteSessions, emptyTask, requireDrained } from './task-rows.ts'

/** What a task has gathered goes; its report stays. */
export function fenceTaskMaterials(connection: Connection, taskId: string): void {
  // The first deleted_at stays when a task is fenced twice, while the job below goes back to
  // 'pending' even if it was completed.
  const { changes } = connection
    .prepare(
      `UPDATE deconstruction_tasks SET deleted_at = coalesce(deleted_at, @now), updated_at = @now WHERE id = @taskId`,
    )
    .run({ taskId, now: systemEnv.now() })
  if (changes === 0) throw new AppIpcError('NOT_FOUND', 'Deconstruction task is unavailable.')
  connection
    .prepare(
      `INSERT INTO research_task_deletions (task_id) VALUES (?)
       ON CONFLICT (task_id) DO UPDATE SET state = 'pending'`,
    )
    .run(taskId)
}

export function finishTaskMaterials(connection: Connection, taskId: string): void {
  const job = connection.prepare(
    "SELECT 1 FROM research_task_deletions WHERE task_id = ? AND state = 'pending'",
  )
  if (!job.get(taskId)) return
  requireDrained(connection, [taskId], 'Task execution is still draining.')
  emptyTask(connection, taskId, 'materials_cleared')
  connection.prepare("UPDATE research_task_deletions SET state = 'completed' WHERE task_id = ?").run(taskId)
}

/** Nobody finds the report any more. Answers its task; null when there never was such a report. */
export function fenceReportDeletion(connection: Connection, reportId: string): string | null {
  // After a first call the report's own row is gone and only the deletion job still knows the
  // task, so a repeated call gets the same answer.
  const taskId = connection
    .prepare(
      `SELECT task_id FROM research_reports WHERE id = @reportId
       UNION SELECT task_id FROM research_report_deletions WHERE report_id = @reportId`,
    )
    .pluck()
    .get({ reportId }) as string | undefined
  if (taskId === undefined) return null
  connection
    .prepare(
      `INSERT INTO research_report_deletions (report_id, task_id) VALUES (?, ?)
       ON CONFLICT (report_id) DO UPDATE SET state = 'pending'`,
    )
    .run(reportId, taskId)
  connection.prepare('DELETE FROM report_template_links WHERE report_revision_id = ?').run(reportId)
  connection.prepare('DELETE FROM research_reports WHERE id = ?').run(reportId)
  noteChange(connection, null, 'reports')
  return taskId
}

export function finishReportDeletion(connection: Connection, reportId: string): void {
  const taskId = connection
    .prepare("SELECT task_id FROM research_report_deletions WHERE report_id = ? AND state = 'pending'")
    .pluck()
    .get(reportId) as string | undefined
  if (taskId === undefined) return
  requireDrained(connection, [taskId], 'Report execution is still draining.')
  const attempts = "task_id = ? AND phase IN ('report', 'template')"
  // Sessions are found through the attempts, so this has to run before the update below sets
  // session_id to NULL. A session without a deconstruction_task_id is spared even if an attempt
  // names it.
  deleteSessions(
    connection,
    `SELECT id FROM ai_assistant_sessions WHERE deconstruction_task_id IS NOT NULL
       AND id IN (SELECT session_id FROM deconstruction_attempts WHERE ${attempts})`,
    taskId,
  )
  connection
    .prepare(`UPDATE deconstruction_attempts SET session_id = NULL, run_id = NULL WHERE ${attempts}`)
    .run(taskId)
  deleteResearchDocumentDrafts(connection, taskId, true)
  connection
    .prepare("UPDATE research_report_deletions SET state = 'completed' WHERE report_id = ?")
    .run(reportId)
}
