import {
  type Connection,
  type LocalDatabase,
  logErrorMetadata,
  runInTransaction,
  systemEnv,
} from '../../runtime/index.ts'
import { clearReferenceStages } from '../books/index.ts'
import { drainResearchMaterialRuns } from './drain.ts'
import { finishReferenceDeletion } from './sources.ts'
import { fenceTaskMaterials, finishReportDeletion, finishTaskMaterials } from './tasks.ts'

/** Brings research out of states in which only a program that runs can hold it. */
export function recoverDeconstructionTasks(connection: Connection, now: number = systemEnv.now()): void {
  const run = (sql: string) => connection.prepare(sql).run({ now })
  runInTransaction(connection, () => {
    run(
      `UPDATE deconstruction_tasks SET lease_token = NULL, updated_at = @now,
         reason = iif(status = 'stopping', 'user_stopped', 'app_restarted'),
         status = iif(status = 'stopping', 'stopped', 'interrupted')
       WHERE status IN ('queued', 'running', 'pausing', 'stopping')`,
    )
    run('UPDATE deconstruction_tasks SET lease_token = NULL, updated_at = @now WHERE lease_token IS NOT NULL')
    run(
      `UPDATE deconstruction_attempts SET status = 'interrupted', usage_state = 'unknown', finished_at = @now
       WHERE finished_at IS NULL`,
    )
    connection
      .prepare(
        "UPDATE deconstruction_units SET status = 'pending', attempt_id = NULL WHERE status = 'running'",
      )
      .run()
  })
}

/**
 * Books that were read on the web for a conversation that is gone. Nobody can go on with them; a book that was imported takes
 * along what was read of it when it is deleted itself.
 */
const listLeftTasks = (connection: Connection): string[] =>
  connection
    .prepare(
      `SELECT id FROM deconstruction_tasks
       WHERE request_hash LIKE 'web:%' AND report_revision_id IS NULL AND deleted_at IS NULL
         AND id NOT IN (SELECT task_id FROM research_run_owners)`,
    )
    .pluck()
    .all() as string[]

/** Each deletion that was begun, with its tasks and what ends it. */
const UNFINISHED = [
  {
    sql: "SELECT task_id AS id, task_id AS taskId FROM research_task_deletions WHERE state = 'pending'",
    finish: finishTaskMaterials,
  },
  {
    sql: `SELECT j.source_id AS id, t.id AS taskId FROM research_cleanup_jobs j
          LEFT JOIN reference_source_revisions r ON r.source_id = j.source_id
          LEFT JOIN deconstruction_tasks t ON t.source_revision_id = r.id WHERE j.state = 'pending'`,
    finish: finishReferenceDeletion,
  },
  {
    sql: "SELECT report_id AS id, task_id AS taskId FROM research_report_deletions WHERE state = 'pending'",
    finish: finishReportDeletion,
  },
]

/**
 * What the last start left: tasks that nobody works on, and deletions that have only begun. Every novel waits for this step and
 * none needs it, so whatever fails is tried again at the next start.
 */
export async function initializeCreativeReferences(database: LocalDatabase): Promise<void> {
  try {
    await database.writeTransaction((db) => {
      clearReferenceStages(db)
      recoverDeconstructionTasks(db)
      for (const taskId of listLeftTasks(db)) fenceTaskMaterials(db, taskId)
    })
    for (const { sql, finish } of UNFINISHED) {
      const jobs = database.read((db) => db.prepare(sql).all()) as { id: string; taskId: string | null }[]
      await drainResearchMaterialRuns(database, [...new Set(jobs.flatMap(({ taskId }) => taskId ?? []))])
      for (const id of new Set(jobs.map((job) => job.id)))
        await database
          .writeTransaction((db) => finish(db, id))
          .catch((error: unknown) =>
            logErrorMetadata('[research] A deletion could not be finished', error, { ids: { id } }),
          )
    }
  } catch (error) {
    logErrorMetadata('[research] What the last start left of books could not be cleared', error)
  }
}
