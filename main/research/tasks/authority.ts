import { DocumentError } from '../../assistant/calls/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { verifiedResearchSpans } from './spans.ts'

/** The run that works on a research task, in its conversation. Nobody else reads for the task, or writes its report. */
export interface ResearchAuthority {
  taskId: string
  runId: string
  sessionId: string
}

export interface ResearchTask {
  id: string
  config_json: string
  source_revision_id: string | null
  report_revision_id: string | null
  template_id: string | null
  status: string
}

/** Answers the task, or refuses whoever doesn't work on it, and everybody once it is being deleted. */
export function requireResearchWrite(connection: Connection, authority: ResearchAuthority): ResearchTask {
  const task = statement(
    connection,
    `SELECT t.id, t.config_json, t.source_revision_id, t.report_revision_id, t.template_id, t.status
     FROM deconstruction_tasks t
       JOIN research_run_owners o ON o.task_id = t.id AND o.run_id = @runId AND o.session_id = @sessionId
     WHERE t.id = @taskId AND t.deleted_at IS NULL
       AND NOT EXISTS (SELECT 1 FROM research_task_deletions WHERE task_id = t.id AND state = 'pending')
       AND NOT EXISTS (SELECT 1 FROM research_report_deletions WHERE task_id = t.id AND state = 'pending')`,
  ).get(authority) as ResearchTask | undefined
  if (task) return task
  throw new DocumentError(
    'RESEARCH_RUN_CONFLICT',
    'Research material is not owned by this active conversation run.',
  )
}

export function assertResearchSourceRead(connection: Connection, authority: ResearchAuthority): void {
  if (verifiedResearchSpans(connection, authority).length > 0) return
  throw new DocumentError(
    'RESEARCH_RUN_CONFLICT',
    'Read source prose before saving research analysis or publication.',
  )
}
