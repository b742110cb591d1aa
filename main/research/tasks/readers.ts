import type { Connection } from '../../runtime/index.ts'
import type { ResearchAuthority } from './authority.ts'

const OPEN_ON_WEB = `t.deleted_at IS NULL AND t.report_revision_id IS NULL AND t.template_id IS NULL
  AND t.source_revision_id IS NULL`

/** A helper that is sent to the web reads for the book there that its conversation takes apart, if the run is at no other. */
export function delegateReading(
  connection: Connection,
  sent: { childSessionId: string; parentRunId: string },
): void {
  connection
    .prepare(
      `INSERT INTO research_reader_delegations (child_session_id, task_id, parent_session_id)
       SELECT @childSessionId, t.id, o.session_id
       FROM ai_assistant_runs r JOIN research_run_owners o ON o.session_id = r.session_id
         JOIN deconstruction_tasks t ON t.id = o.task_id
       WHERE r.id = @parentRunId AND ${OPEN_ON_WEB}
         AND (o.run_id = r.id OR NOT EXISTS (SELECT 1 FROM research_run_owners WHERE run_id = r.id))
       ORDER BY o.updated_at DESC LIMIT 1`,
    )
    .run(sent)
}

/** For whom a helper reads. */
export const findDelegatedReading = (
  connection: Connection,
  sessionId: string,
): ResearchAuthority | undefined =>
  connection
    .prepare(
      `SELECT o.task_id AS taskId, o.run_id AS runId, o.session_id AS sessionId
       FROM research_reader_delegations d
         JOIN research_run_owners o ON o.task_id = d.task_id AND o.session_id = d.parent_session_id
         JOIN deconstruction_tasks t ON t.id = o.task_id
       WHERE d.child_session_id = ? AND ${OPEN_ON_WEB}`,
    )
    .get(sessionId) as ResearchAuthority | undefined
