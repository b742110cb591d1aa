import { type Connection, statement } from '../../runtime/index.ts'

/** Plotlines that were found in a chapter and wait for the author's decision, the oldest first. */
export const listPendingPlotlineProposals = (connection: Connection, projectId: string): string[] =>
  statement(
    connection,
    `SELECT suggested_name FROM plotline_proposals WHERE project_id = ? AND deleted_at IS NULL
     ORDER BY created_at, id`,
  )
    .pluck()
    .all(projectId) as string[]
