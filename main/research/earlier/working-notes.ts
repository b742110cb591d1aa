import { isRecord, listOf, parsedList, parsedRecord } from '../../../shared/json.ts'
import { type Connection, statement } from '../../runtime/index.ts'

// Earlier versions divided a book into units, handed them out in groups, and noted down what they found in each.

export interface ReadUnit {
  id: string
  chapterId: string | null
  title: string
  start: number
  ordinal: number
  status: 'pending' | 'running' | 'completed' | 'skipped'
}

export const listUnits = (connection: Connection, taskId: string): ReadUnit[] =>
  statement(
    connection,
    `SELECT id, chapter_id AS chapterId, title, start_offset AS start, ordinal, status
     FROM deconstruction_units WHERE task_id = ? ORDER BY ordinal`,
  ).all(taskId) as ReadUnit[]

export interface Finding {
  title: string
  content: string
}

export interface WorkingNote {
  id: string
  /** Absent for notes on a single unit, which are older. */
  groupId?: string
  unitIds: string[]
  notes: Record<string, unknown>
}

interface NoteRow {
  id: string
  groupId: string | null
  unitIds: string
  notes: string
}

/** In the order of the book; with drafts also what was noted down in groups that nobody has finished. */
export function listWorkingNotes(
  connection: Connection,
  taskId: string,
  { withDrafts = false } = {},
): WorkingNote[] {
  const rows = statement(
    connection,
    `SELECT id, NULL AS groupId, json_array(unit_id) AS unitIds, content_json AS notes
     FROM deconstruction_notes WHERE task_id = @taskId
     UNION ALL
     SELECT coalesce(note_id, id), id, unit_ids_json, iif(status = 'completed', notes_json, draft_json)
     FROM deconstruction_reading_groups WHERE task_id = @taskId AND (status = 'completed' OR @withDrafts)`,
  ).all({ taskId, withDrafts: Number(withDrafts) }) as NoteRow[]
  const places = new Map(listUnits(connection, taskId).map(({ id, ordinal }) => [id, ordinal]))
  const placeOf = ({ unitIds }: WorkingNote) => Math.min(...unitIds.map((id) => places.get(id) ?? 0))
  return rows
    .flatMap(({ id, groupId, unitIds, notes }): WorkingNote[] =>
      notes
        ? [
            {
              id,
              ...(groupId && { groupId }),
              unitIds: parsedList(unitIds).map(String),
              notes: parsedRecord(notes),
            },
          ]
        : [],
    )
    .sort((one, other) => placeOf(one) - placeOf(other))
}

/** By their places: whatever refers to a finding counts those that are damaged, too. */
export const findingsIn = ({ findings }: Record<string, unknown>): (Finding | undefined)[] =>
  listOf(findings).map((finding) => {
    if (!isRecord(finding)) return undefined
    const [title, content] = [finding.title, finding.content].map((text) =>
      typeof text === 'string' ? text : '',
    ) as [string, string]
    return { title, content }
  })
