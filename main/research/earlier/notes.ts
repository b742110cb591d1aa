/*
 * Offers the notes on a half-read book as a left text of the conversation, so that the reading can
 * go on and end in a report. For each open task the registered function joins the notes to one
 * text. Its explain works out, only when it is called, what is still to be read: from chapters and
 * their units for a stored source, from the pages that were found for a book on the web.
 */
import { listOf, parsedRecord } from '../../../shared/json.ts'
import { chapterNumbers } from '../../../shared/research/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { registerLeftTexts } from '../../tools/index.ts'
import { findingsIn, listUnits, listWorkingNotes, type WorkingNote } from './working-notes.ts'

// Earlier versions noted down what they found while they read a book, part by part, before there was a report.

registerLeftTexts((connection, sessionId) => {
  // A url comes only with a task that has no stored source, and it decides below between the two
  // ways to go on.
  const tasks = statement(
    connection,
    `SELECT t.id, t.config_json AS config, iif(t.source_revision_id IS NULL, a.original_url, NULL) AS url
     FROM deconstruction_tasks t LEFT JOIN deconstruction_acquisitions a ON a.task_id = t.id
     WHERE t.deleted_at IS NULL AND t.report_revision_id IS NULL
       AND (t.agent_session_id = @sessionId
         OR t.id IN (SELECT task_id FROM research_run_owners WHERE session_id = @sessionId))
       AND t.id NOT IN (SELECT task_id FROM research_task_deletions WHERE state = 'pending')
     ORDER BY t.created_at, t.id`,
  ).all({ sessionId }) as { id: string; config: string; url: string | null }[]
  // This has to run after the module has loaded, as GO_ON_ON_WEB is defined further down and would
  // throw if read sooner.
  return tasks.flatMap(({ id, config, url }) => {
    const { title } = parsedRecord(config)
    const notes = listWorkingNotes(connection, id, { withDrafts: true })
    if (notes.length === 0) return []
    const titles = new Map(listUnits(connection, id).map((unit) => [unit.id, unit.title]))
    const parts = notes.flatMap((note) => partOf(note, titles))
    // Notes can exist and still say nothing; then the task isn't offered.
    if (parts.length === 0) return []
    return {
      id,
      kind: 'research-notes',
      title: typeof title === 'string' ? title : '',
      text: parts.join('\n\n'),
      canDiscard: false,
      explain: (database) =>
        Promise.resolve(
          database.read((reading) => (url ? whereTheyEndOnWeb(reading, id, url) : whereTheyEnd(reading, id))),
        ),
      next: `Notes on a book that is half read. ${url ? GO_ON_ON_WEB : 'Go on with read_research_source'} from where they end, then write_deconstruction_report.`,
    }
  })
})

/** Pages count for a report only once the skill is loaded. */
const GO_ON_ON_WEB =
  'It is on the web: load the skill "deconstruct" with read_skill first, then go on with web_fetch'

/**
 * Makes one note a section: unit titles as its heading, then the summary, then findings and open
 * points as a list. Title 'Tide' and content 'It counts the days.' give '- Tide: It counts the
 * days.' A note with nothing but a heading gives no section.
 */
function partOf({ unitIds, notes }: WorkingNote, titles: ReadonlyMap<string, string>): string[] {
  const { summary, unresolved, counterEvidence } = notes
  const found = findingsIn(notes).flatMap((finding) =>
    finding ? [finding.title, finding.content].filter(Boolean).join(': ') : [],
  )
  const open = [unresolved, counterEvidence].flatMap(listOf)
  const lines = [...found, ...open].map((line) => `- ${String(line)}`).join('\n')
  const said = [summary, lines].filter(Boolean)
  // Several units can share a title, which is then named once.
  const heading = [...new Set(unitIds.flatMap((id) => titles.get(id) ?? []))].join(', ')
  return said.length > 0 ? [[`## ${heading}`, ...said].join('\n\n')] : []
}

const MOST_CHAPTERS = 30

/** Which chapters the notes say nothing of yet, and from where on. */
function whereTheyEnd(connection: Connection, taskId: string): string {
  const units = listUnits(connection, taskId)
  // Without a valid plan every chapter counts as planned; json_valid also keeps malformed JSON
  // from json_each, which would fail on it.
  const chapters = statement(
    connection,
    `SELECT c.id, c.ordinal, c.title, iif(json_valid(t.plan_json),
       c.id IN (SELECT value FROM json_each(t.plan_json, '$.plannedChapterIds')), 1) AS isPlanned
     FROM deconstruction_tasks t JOIN reference_source_chapters c ON c.revision_id = t.source_revision_id
     WHERE t.id = @taskId ORDER BY c.ordinal`,
  ).all({ taskId }) as { id: string; ordinal: number; title: string; isPlanned: number }[]
  const numberOf = chapterNumbers(chapters)
  const open = chapters.flatMap(({ id, ordinal, title, isPlanned }) => {
    if (!isPlanned) return []
    const own = units.filter(({ chapterId }) => chapterId === id)
    const next = own.find(({ status }) => status === 'pending' || status === 'running')
    // A chapter without units hasn't been begun and is listed whole; one whose units are neither
    // pending nor running is done and left out.
    if (own.length > 0 && !next) return []
    const name = [numberOf(ordinal), title].filter((part) => part !== null).join('. ')
    return next?.start ? `${name}, from offset ${next.start}` : name
  })
  return listed('Not read yet:', open)
}

/** Where the book is, and which of the pages that were found are still to be read. Those of today have no units. */
function whereTheyEndOnWeb(connection: Connection, taskId: string, address: string): string {
  // A chapter read by pages counts as read. Another does only if it has units and none is pending
  // or running: min gives 0 for a single open unit, and coalesce gives 0 where there are no units.
  const pages = statement(
    connection,
    `SELECT c.title, coalesce(c.actual_url, c.original_url) AS url, c.reading_unit = 'page' OR (
       SELECT coalesce(min(status NOT IN ('pending', 'running')), 0) FROM deconstruction_units
       WHERE task_id = c.task_id AND chapter_id = c.id) AS isRead
     FROM deconstruction_acquired_chapters c WHERE c.task_id = ? AND c.status <> 'skipped' ORDER BY c.ordinal`,
  ).all(taskId) as { title: string; url: string; isRead: number }[]
  const linesOf = (isRead: number) =>
    pages.filter((page) => page.isRead === isRead).map(({ title, url }) => `${title}: ${url}`)
  const read = linesOf(1)
  return [
    `The book is at ${address}`,
    listed('Read last:', read.slice(-1)),
    listed('Not read yet:', linesOf(0)),
  ]
    .filter(Boolean)
    .join('\n\n')
}

function listed(heading: string, lines: readonly string[]): string {
  if (lines.length === 0) return ''
  const more = lines.length > MOST_CHAPTERS ? [`and ${lines.length - MOST_CHAPTERS} more`] : []
  return [heading, ...lines.slice(0, MOST_CHAPTERS), ...more].join('\n')
}
