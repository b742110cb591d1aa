/*
 * Finds what hangs on a book and deletes it in two steps, each meant for a write of its own. The
 * first marks the book and its tasks as deleted and leaves a pending job; the second removes the
 * rows and completes that job. Between them the runs of the tasks named by the first step have to
 * end. The job row carries the state between the steps, also across a restart.
 */
import type { ReferenceDeletionImpact } from '../../../shared/research/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type Connection, noteChange, systemEnv } from '../../runtime/index.ts'
import { dropRevisionTexts } from '../books/index.ts'
import { emptyTask, requireDrained } from './task-rows.ts'

const TASKS = `SELECT t.id FROM deconstruction_tasks t JOIN reference_source_revisions r ON r.id = t.source_revision_id
  WHERE r.source_id = @sourceId`
const REPORTS = `SELECT id FROM research_reports WHERE task_id IN (${TASKS})`
const TEMPLATES = `SELECT id FROM templates WHERE deleted_at IS NULL
  AND id IN (SELECT template_id FROM report_template_links WHERE report_revision_id IN (${REPORTS}))`

const listTasks = (connection: Connection, sourceId: string) =>
  connection.prepare(TASKS).pluck().all({ sourceId }) as string[]

/** What a deletion takes along, or what it leaves without its book. */
export function referenceDeleteImpact(
  connection: Connection,
  sourceId: string,
): ReferenceDeletionImpact | null {
  const all = (sql: string) => connection.prepare(sql).all({ sourceId })
  // Null is for a source without a row. One that is marked as deleted still has its row, so its
  // impact can be asked for again.
  if (all('SELECT 1 FROM reference_sources WHERE id = @sourceId').length === 0) return null
  return {
    sourceId,
    revisions: all(
      `SELECT id, title, book_author AS bookAuthor FROM reference_source_revisions WHERE source_id = @sourceId
       ORDER BY created_at, id`,
    ) as ReferenceDeletionImpact['revisions'],
    unfinished: all(
      `SELECT t.id, s.title FROM deconstruction_tasks t JOIN research_run_owners o ON o.task_id = t.id
         JOIN ai_assistant_sessions s ON s.id = o.session_id
       WHERE t.id IN (${TASKS}) AND t.deleted_at IS NULL AND t.report_revision_id IS NULL AND t.template_id IS NULL`,
    ) as ReferenceDeletionImpact['unfinished'],
    reports: all(
      `SELECT id, title FROM research_reports WHERE id IN (${REPORTS})`,
    ) as ReferenceDeletionImpact['reports'],
    notes: all(
      `SELECT id FROM report_notes WHERE report_id IN (${REPORTS})`,
    ) as ReferenceDeletionImpact['notes'],
    templates: all(
      `SELECT id, title FROM templates WHERE id IN (${TEMPLATES})`,
    ) as ReferenceDeletionImpact['templates'],
    projects: all(
      `SELECT id, title FROM projects WHERE deleted_at IS NULL
         AND id IN (SELECT project_id FROM template_applications WHERE template_id IN (${TEMPLATES}))`,
    ) as ReferenceDeletionImpact['projects'],
    pending: isPending(connection, sourceId),
  }
}

const isPending = (connection: Connection, sourceId: string): boolean =>
  connection
    .prepare("SELECT 1 FROM research_cleanup_jobs WHERE source_id = ? AND state = 'pending'")
    .get(sourceId) !== undefined

/** From now on no run may read the book. Answers the tasks whose runs have to end before anything of it is removed. */
export function fenceReferenceDeletion(
  connection: Connection,
  sourceId: string,
  deleteReports: boolean,
): string[] {
  const now = systemEnv.now()
  // The first time of deletion is kept when the request is repeated. SQLite counts a matched row
  // as changed even if its value stays the same, so 0 means that there is no such source.
  const { changes } = connection
    .prepare('UPDATE reference_sources SET deleted_at = coalesce(deleted_at, ?) WHERE id = ?')
    .run(now, sourceId)
  if (changes === 0) throw new AppIpcError('NOT_FOUND', 'Reference source is unavailable.')
  // A repeat opens the job again, even a completed one. A wish to delete the reports can be added
  // later but not taken back: max(0, 1) and max(1, 0) are both 1.
  connection
    .prepare(
      `INSERT INTO research_cleanup_jobs (source_id, delete_reports, created_at) VALUES (?, ?, ?)
       ON CONFLICT (source_id) DO UPDATE SET state = 'pending', completed_at = NULL,
         delete_reports = max(delete_reports, excluded.delete_reports)`,
    )
    .run(sourceId, Number(deleteReports), now)
  // A task with a lease may still have a run at work, so it is only stopping; without one it is
  // stopped at once.
  connection
    .prepare(
      `UPDATE deconstruction_tasks SET deleted_at = coalesce(deleted_at, @now), reason = 'source_deleted',
         status = iif(lease_token IS NULL, 'stopped', 'stopping'), updated_at = @now
       WHERE id IN (${TASKS})`,
    )
    .run({ sourceId, now })
  const revisions = connection
    .prepare('SELECT id FROM reference_source_revisions WHERE source_id = ?')
    .pluck()
    .all(sourceId) as string[]
  dropRevisionTexts(new Set(revisions))
  noteChange(connection, null, 'reports')
  // Includes tasks that were already deleted or stopped, since the query doesn't look at their
  // state.
  return listTasks(connection, sourceId)
}

/** Removes what was kept of the book. Its name stays, for the reports on it that stay as well. */
export function finishReferenceDeletion(connection: Connection, sourceId: string): void {
  // Without a pending job nothing happens, so calling it again after it has finished does no harm.
  if (!isPending(connection, sourceId)) return
  const tasks = listTasks(connection, sourceId)
  // Comes before the first delete, so nothing is removed for a book that is still being worked on.
  requireDrained(connection, tasks, 'Reference executions are still draining.')
  const ofSource = '(SELECT id FROM reference_source_revisions WHERE source_id = @sourceId)'
  const run = (sql: string) => connection.prepare(sql).run({ sourceId })
  if (wantsReports(connection, sourceId)) {
    // The links go first. They are found through the reports, and once those are deleted the query
    // would no longer find them.
    run(`DELETE FROM report_template_links WHERE report_revision_id IN (${REPORTS})`)
    run(`DELETE FROM research_reports WHERE id IN (${REPORTS})`)
  }
  for (const taskId of tasks) emptyTask(connection, taskId, 'source_deleted')
  run(`UPDATE deconstruction_tasks SET status = 'stopped' WHERE id IN (${TASKS})`)
  run(`DELETE FROM reference_source_chapters WHERE revision_id IN ${ofSource}`)
  run('UPDATE reference_source_revisions SET acquisition_json = NULL WHERE source_id = @sourceId')
  run(`DELETE FROM reference_import_stages WHERE committed_revision_id IN ${ofSource}`)
  // In the same write as the deletes, so a crash before it is stored leaves the job pending and
  // the rows in place.
  connection
    .prepare("UPDATE research_cleanup_jobs SET state = 'completed', completed_at = ? WHERE source_id = ?")
    .run(systemEnv.now(), sourceId)
  noteChange(connection, null, 'reports')
}

/**
 * Read from the job and not passed in, so a deletion finished at the next start does what was
 * asked for. A missing row counts as no.
 */
const wantsReports = (connection: Connection, sourceId: string): boolean =>
  connection
    .prepare('SELECT delete_reports FROM research_cleanup_jobs WHERE source_id = ?')
    .pluck()
    .get(sourceId) === 1
