import type { BlockingWork } from '../../../shared/updates/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { updatePorts } from './ports.ts'

/** Where the author finds what is still running. A helper is found in the conversation that has sent it out, which may have no other work. */
export function listBlockingWork(connection: Connection): BlockingWork[] {
  const runs = connection
    .prepare(
      `SELECT 'session' AS kind, session.id AS sessionId, run.id AS runId
       FROM ai_assistant_runs run JOIN ai_assistant_sessions own ON own.id = run.session_id
         JOIN ai_assistant_sessions session ON session.id = coalesce(own.parent_session_id, own.id)
       WHERE run.status IN ('running', 'waiting_user')
         AND session.hosted_batch_id IS NULL AND session.deconstruction_task_id IS NULL
       GROUP BY session.id ORDER BY min(run.started_at)`,
    )
    .all()
  const chapter = updatePorts.chapterUnderReview()
  return [...runs, ...(chapter ? [{ kind: 'chapter', ...chapter }] : [])] as BlockingWork[]
}
