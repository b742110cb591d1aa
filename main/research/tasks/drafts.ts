/*
 * Keeps the unfinished report of a task in a single row, with its analysis stored as JSON.
 * Loading, saving and deleting go by the task id alone; whether the run may touch the task is left
 * to the caller.
 */
import { parsedRecord } from '../../../shared/json.ts'
import type { ResearchAnalysis } from '../../../shared/research/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import type { ResearchAuthority } from './authority.ts'

/** A report as far as it is written. */
export interface ReportDraft {
  title: string
  analysis: ResearchAnalysis
  /** One more with every save; 0 before the first. */
  revision: number
}

export function readReportDraft(connection: Connection, taskId: string): ReportDraft {
  const row = connection
    .prepare('SELECT title, analysis_json AS json, revision FROM research_analysis_drafts WHERE task_id = ?')
    .get(taskId) as { title: string; json: string; revision: number } | undefined
  // Without a row the task reads as an empty draft, so a caller needs no case for null.
  if (!row) return { title: '', analysis: {}, revision: 0 }
  return { title: row.title, analysis: parsedRecord(row.json), revision: row.revision }
}

/**
 * The revision is stored as given, not counted up here, so the caller passes the new number. A
 * later save leaves session_id as the first one set it, since the update doesn't name that column.
 */
export function saveReportDraft(
  connection: Connection,
  { taskId, sessionId }: ResearchAuthority,
  { title, analysis, revision }: ReportDraft,
  env: Env = systemEnv,
): void {
  connection
    .prepare(
      `INSERT INTO research_analysis_drafts (task_id, session_id, title, analysis_json, revision, updated_at)
       VALUES (?, ?, ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET title = excluded.title, analysis_json = excluded.analysis_json,
         revision = excluded.revision, updated_at = excluded.updated_at`,
    )
    .run(taskId, sessionId, title, JSON.stringify(analysis), revision, env.now())
}

export function deleteReportDraft(connection: Connection, taskId: string): void {
  connection.prepare('DELETE FROM research_analysis_drafts WHERE task_id = ?').run(taskId)
}
