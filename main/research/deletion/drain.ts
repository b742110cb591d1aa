import { executionSupervisor } from '../../assistant/calls/index.ts'
import { stopSessionRun } from '../../assistant/index.ts'
import { findLiveRun } from '../../assistant/record/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type LocalDatabase, systemEnv } from '../../runtime/index.ts'
import { dropHeldValues, listReadTogether } from '../material/index.ts'

/**
 * Stops every run that works on these tasks, also those of helpers, and waits until none of its tools can write any more. Call
 * it once the deletion is noted: then no other run takes a task over meanwhile.
 */
export async function drainResearchMaterialRuns(
  database: LocalDatabase,
  taskIds: readonly string[],
): Promise<void> {
  if (taskIds.length === 0) return
  const tasks = JSON.stringify(taskIds)
  const runs = database.read((db) =>
    db
      .prepare(
        `SELECT r.id, r.session_id AS sessionId FROM ai_assistant_runs r
         WHERE r.id IN (SELECT run_id FROM research_run_owners WHERE task_id IN (SELECT value FROM json_each(@tasks)))
           OR r.id IN (SELECT run_id FROM deconstruction_attempts WHERE task_id IN (SELECT value FROM json_each(@tasks)))
           OR r.session_id IN (SELECT id FROM ai_assistant_sessions
             WHERE deconstruction_task_id IN (SELECT value FROM json_each(@tasks)))
           OR r.session_id IN (SELECT child_session_id FROM research_reader_delegations
             WHERE task_id IN (SELECT value FROM json_each(@tasks)))`,
      )
      .all({ tasks }),
  ) as { id: string; sessionId: string }[]
  for (const { id, sessionId } of runs) {
    await stopSessionRun(database, sessionId, id)
    if (!(await executionSupervisor.drainRun(id)))
      throw new AppIpcError(
        'CONFLICT',
        'Research material executions are still stopping. Retry the deletion.',
      )
    // One of them may be at work on another book by now, whose words must still be known.
    const isAnyAtWork = database.read((db) => listReadTogether(sessionId).some((id) => findLiveRun(db, id)))
    if (!isAnyAtWork) dropHeldValues(sessionId)
  }
  await database.writeTransaction((db) =>
    db
      .prepare(
        `UPDATE deconstruction_tasks SET lease_token = NULL, updated_at = @now,
           finished_at = coalesce(finished_at, @now),
           status = iif(status IN ('completed', 'failed'), status, 'stopped')
         WHERE id IN (SELECT value FROM json_each(@tasks))`,
      )
      .run({ tasks, now: systemEnv.now() }),
  )
}
