import { isRecord, parsedList, parsedRecord } from '../../../shared/json.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { registerLeftTexts } from '../../tools/index.ts'

// Earlier versions noted down what they found while they read a book, part by part, before there was a report.

interface NoteRow {
  titles: string | null
  notes: string
}

registerLeftTexts((connection, sessionId) => {
  const tasks = statement(
    connection,
    `SELECT t.id, t.config_json AS config FROM deconstruction_tasks t
     WHERE t.deleted_at IS NULL AND t.report_revision_id IS NULL
       AND (t.agent_session_id = @sessionId
         OR t.id IN (SELECT task_id FROM research_run_owners WHERE session_id = @sessionId))
       AND t.id NOT IN (SELECT task_id FROM research_task_deletions WHERE state = 'pending')
     ORDER BY t.created_at, t.id`,
  ).all({ sessionId }) as { id: string; config: string }[]
  return tasks.flatMap(({ id, config }) => {
    const { title } = parsedRecord(config)
    const parts = readNotes(connection, id).flatMap(partOf)
    if (parts.length === 0) return []
    return {
      id,
      kind: 'research-notes',
      title: typeof title === 'string' ? title : '',
      text: parts.join('\n\n'),
      canDiscard: false,
      next: 'Notes on a book that is half read. Go on with read_research_source from where they end, then write_deconstruction_report.',
    }
  })
})

/** In the order of the book. */
const readNotes = (connection: Connection, taskId: string): NoteRow[] =>
  statement(
    connection,
    `SELECT titles, notes FROM (
       SELECT u.ordinal, u.title AS titles, n.content_json AS notes
       FROM deconstruction_notes n JOIN deconstruction_units u ON u.id = n.unit_id WHERE n.task_id = @taskId
       UNION ALL
       SELECT min(u.ordinal), group_concat(DISTINCT u.title), coalesce(g.notes_json, g.draft_json)
       FROM deconstruction_reading_groups g
       LEFT JOIN deconstruction_units u ON u.id IN (SELECT value FROM json_each(g.unit_ids_json))
       WHERE g.task_id = @taskId GROUP BY g.id)
     WHERE notes IS NOT NULL ORDER BY ordinal`,
  ).all({ taskId }) as NoteRow[]

function partOf({ titles, notes: json }: NoteRow): string[] {
  const { summary, findings, unresolved, counterEvidence } = parsedRecord(json)
  const found = (Array.isArray(findings) ? findings : [])
    .filter(isRecord)
    .map(({ title, content }) => [title, content].filter(Boolean).join(': '))
  const open = [unresolved, counterEvidence].flatMap((list) => parsedList(JSON.stringify(list ?? [])))
  const lines = [...found, ...open].map((line) => `- ${String(line)}`).join('\n')
  const said = [summary, lines].filter(Boolean)
  return said.length > 0 ? [[`## ${(titles ?? '').replaceAll(',', ', ')}`, ...said].join('\n\n')] : []
}
