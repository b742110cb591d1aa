import { type Connection, noteChange, statement, systemEnv } from '../../runtime/index.ts'

/** A novel shows which research reports it has drawn on. */
export function linkReports(connection: Connection, projectId: string, reportIds: readonly string[]): void {
  const { changes } = statement(
    connection,
    `INSERT INTO project_research_reports (project_id, report_id, created_at)
     SELECT p.id, r.id, @now FROM projects p, research_reports r
     WHERE p.id = @projectId AND p.deleted_at IS NULL AND r.id IN (SELECT value FROM json_each(@reportIds))
     ON CONFLICT DO NOTHING`,
  ).run({ projectId, reportIds: JSON.stringify(reportIds), now: systemEnv.now() })
  if (changes > 0) noteChange(connection, projectId, 'reports')
}

/** A novel takes shape over several messages, and only one of them may have named the report that it follows. */
export function linkNamedReports(connection: Connection, sessionId: string, projectId: string): void {
  const named = statement(
    connection,
    `SELECT json_extract(named.value, '$.reportId')
     FROM ai_assistant_runs r,
       json_each(iif(json_valid(r.turn_context_json), r.turn_context_json, '{}'), '$.references') named
     WHERE r.session_id = ? AND json_extract(named.value, '$.type') = 'research_report'`,
  )
  linkReports(connection, projectId, named.pluck().all(sessionId) as string[])
}
