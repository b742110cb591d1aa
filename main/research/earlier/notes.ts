import { parsedList, parsedRecord } from '../../../shared/json.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { registerLeftTexts } from '../../tools/index.ts'
import { findingsIn, listUnits, listWorkingNotes, type WorkingNote } from './working-notes.ts'

// Earlier versions noted down what they found while they read a book, part by part, before there was a report.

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
    const notes = listWorkingNotes(connection, id, { withDrafts: true })
    if (notes.length === 0) return []
    const titles = new Map(listUnits(connection, id).map((unit) => [unit.id, unit.title]))
    const parts = notes.flatMap((note) => partOf(note, titles))
    if (parts.length === 0) return []
    return {
      id,
      kind: 'research-notes',
      title: typeof title === 'string' ? title : '',
      text: parts.join('\n\n'),
      canDiscard: false,
      explain: (database) => Promise.resolve(database.read((reading) => whereTheyEnd(reading, id))),
      next: 'Notes on a book that is half read. Go on with read_research_source from where they end, then write_deconstruction_report.',
    }
  })
})

function partOf({ unitIds, notes }: WorkingNote, titles: ReadonlyMap<string, string>): string[] {
  const { summary, unresolved, counterEvidence } = notes
  const found = findingsIn(notes).flatMap((finding) =>
    finding ? [finding.title, finding.content].filter(Boolean).join(': ') : [],
  )
  const open = [unresolved, counterEvidence].flatMap((list) => parsedList(JSON.stringify(list ?? [])))
  const lines = [...found, ...open].map((line) => `- ${String(line)}`).join('\n')
  const said = [summary, lines].filter(Boolean)
  const heading = [...new Set(unitIds.flatMap((id) => titles.get(id) ?? []))].join(', ')
  return said.length > 0 ? [[`## ${heading}`, ...said].join('\n\n')] : []
}

const MOST_CHAPTERS = 30

/** Which chapters the notes say nothing of yet, and from where on. */
function whereTheyEnd(connection: Connection, taskId: string): string {
  const units = listUnits(connection, taskId)
  const chapters = statement(
    connection,
    `SELECT c.id, c.ordinal, c.title FROM deconstruction_tasks t
     JOIN reference_source_chapters c ON c.revision_id = t.source_revision_id
     WHERE t.id = @taskId AND (t.plan_json IS NULL OR NOT json_valid(t.plan_json)
       OR c.id IN (SELECT value FROM json_each(t.plan_json, '$.plannedChapterIds')))
     ORDER BY c.ordinal`,
  ).all({ taskId }) as { id: string; ordinal: number; title: string }[]
  const open = chapters.flatMap(({ id, ordinal, title }) => {
    const own = units.filter(({ chapterId }) => chapterId === id)
    const next = own.find(({ status }) => status === 'pending' || status === 'running')
    if (own.length > 0 && !next) return []
    return `${ordinal + 1}. ${title}${next?.start ? `, from offset ${next.start}` : ''}`
  })
  if (open.length === 0) return ''
  const more = open.length > MOST_CHAPTERS ? [`and ${open.length - MOST_CHAPTERS} more`] : []
  return ['Not read yet:', ...open.slice(0, MOST_CHAPTERS), ...more].join('\n')
}
