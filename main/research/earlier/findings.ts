import { listOf, parsedRecord } from '../../../shared/json.ts'
import { DocumentError } from '../../assistant/calls/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { type Finding, findingsIn, listWorkingNotes } from './working-notes.ts'

// Templates of earlier versions cite what was found while their book was read.

interface CompletedFinding {
  id: string
  noteId: string
  /** Where it stands in its note. */
  findingIndex: number
  /** Absent where the note says nothing in that place. */
  finding: Finding | undefined
}

function listCompleted(connection: Connection, taskId: string): CompletedFinding[] {
  const drafts = new Map(
    statement(
      connection,
      `SELECT id, draft_json FROM deconstruction_reading_groups
       WHERE task_id = ? AND status = 'completed' AND note_id IS NOT NULL AND draft_json IS NOT NULL`,
    )
      .raw()
      .all(taskId) as [groupId: string, draft: string][],
  )
  return listWorkingNotes(connection, taskId).flatMap(({ id: noteId, groupId, notes }) => {
    // The draft of a group has the ids, in the order of its notes.
    const { findings } = parsedRecord((groupId && drafts.get(groupId)) || null)
    const found = findingsIn(notes)
    return listOf(findings).flatMap((entry, findingIndex) => {
      const id = typeof entry === 'string' ? entry : (entry as { id?: unknown } | null)?.id
      return typeof id === 'string' ? { id, noteId, findingIndex, finding: found[findingIndex] } : []
    })
  })
}

/** In the order of the book, by which a model counts them. */
export const listCompletedFindingIds = (
  connection: Connection,
  taskId: string,
): { id: string; title: string }[] =>
  listCompleted(connection, taskId).flatMap(({ id, finding }) =>
    finding ? { id, title: finding.title } : [],
  )

export function resolveCompletedFinding(connection: Connection, taskId: string, findingId: string) {
  const known = listCompleted(connection, taskId).find(({ id }) => id === findingId)
  if (!known)
    throw new DocumentError(
      'FINDING_UNAVAILABLE',
      'Finding ID is unavailable in completed analysis for this source.',
    )
  const { finding, ...place } = known
  if (!finding)
    throw new DocumentError('FINDING_UNAVAILABLE', 'The completed finding no longer matches its saved note.')
  return { ...place, finding }
}

/** What a mechanism rests on, as far as it still is there: notes go with the material of their book. */
export const citedFindings = (connection: Connection, taskId: string, ids: readonly string[]): Finding[] =>
  listCompleted(connection, taskId).flatMap(({ id, finding }) => (finding && ids.includes(id) ? finding : []))
