/*
 * Keeps the author's notes on passages of a report, each tied to a section, two offsets and the
 * quoted words. Saving checks that the report and its section are there, then either changes the
 * comment of a known note or inserts a new one. Both saving and deleting announce the change
 * through `noteChange`.
 */
import { REPORT_PLACES, type ReportNote, type ReportRequests } from '../../../shared/research/index.ts'
import { refusal, requireSeen } from '../../ipc/index.ts'
import { type Connection, type Env, noteChange, systemEnv } from '../../runtime/index.ts'
import { getResearchReport, hasSection } from './reports.ts'

/**
 * The aliases are the names that the input uses too; `saveReportNote` compares the two key by key.
 */
const NOTE = `
  SELECT id, report_id AS reportId, section_id AS sectionId, start_offset AS start, end_offset AS end, quote, comment,
    created_at AS createdAt, updated_at AS updatedAt
  FROM report_notes`

/** In the order in which their passages are read. */
export const listReportNotes = (connection: Connection, reportId: string): ReportNote[] =>
  connection
    .prepare<[string], ReportNote>(`${NOTE} WHERE report_id = ? ORDER BY start_offset, created_at, id`)
    .all(reportId)
    .sort((one, other) => REPORT_PLACES.indexOf(one.sectionId) - REPORT_PLACES.indexOf(other.sectionId))

/**
 * A new note, or another comment beside the same passage. A note that was deleted while somebody wrote on in another window
 * is made again: no word is lost.
 */
export function saveReportNote(
  connection: Connection,
  { id, comment, before, ...passage }: ReportRequests['reportNoteSave']['input'],
  env: Env = systemEnv,
): ReportNote {
  const report = getResearchReport(connection, passage.reportId)
  if (!report) throw refusal('gone', 'Report not found.')
  if (!hasSection(report.snapshot, passage.sectionId)) throw refusal('gone', 'Report section not found.')

  noteChange(connection, null, 'reports')
  const now = env.now()
  const known = id === undefined ? undefined : findNote(connection, id)
  if (known) {
    // A note can't be moved. `id`, `comment` and `before` are no longer part of `passage`, so
    // report, section, offsets and quote are compared: a note at 4 to 9 that is sent with 5 to 10
    // is refused.
    const isSame = (Object.keys(passage) as (keyof typeof passage)[]).every(
      (key) => known[key] === passage[key],
    )
    if (!isSame) throw refusal('gone', 'Note not found at this selection.')
    // The same request again replaces nothing.
    if (known.comment !== comment) requireSeen(before, known)
    // Reached by a repeated comment as well, which then renews only the time.
    connection
      .prepare('UPDATE report_notes SET comment = ?, updated_at = ? WHERE id = ?')
      .run(comment, now, known.id)
    return { ...known, comment, updatedAt: now }
  }
  // An id that isn't found is used again, so a deleted note returns under its old id, with a new
  // creation time.
  const note = { id: id ?? env.uuid(), ...passage, comment, createdAt: now, updatedAt: now }
  connection
    .prepare(
      `INSERT INTO report_notes
         (id, report_id, section_id, start_offset, end_offset, quote, comment, created_at, updated_at)
       VALUES (@id, @reportId, @sectionId, @start, @end, @quote, @comment, @createdAt, @updatedAt)`,
    )
    .run(note)
  return note
}

/**
 * Looks in all reports. A note of another one is refused later, by its `reportId`.
 */
const findNote = (connection: Connection, id: string): ReportNote | undefined =>
  connection.prepare<[string], ReportNote>(`${NOTE} WHERE id = ?`).get(id)

export function deleteReportNote(connection: Connection, note: { reportId: string; id: string }): void {
  connection.prepare('DELETE FROM report_notes WHERE report_id = @reportId AND id = @id').run(note)
  noteChange(connection, null, 'reports')
}
