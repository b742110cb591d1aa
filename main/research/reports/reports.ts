/*
 * Stores research reports and reads them back, whole or as entries of a list. No function here
 * updates a report. Whether one is official or the author's own follows from a row in
 * `official_report_imports`, not from the report. Genre and tags are taken from the snapshot's
 * metadata and remembered for each connection, which is right only because reports don't change.
 */
import { parsedRecord } from '../../../shared/json.ts'
import {
  type PersonalReport,
  type ReportPlace,
  type ResearchReport,
  type ResearchReportSnapshot,
  researchReportSnapshotSchema,
} from '../../../shared/research/index.ts'
import type { Language } from '../../../shared/text/index.ts'
import { type Connection, type Env, noteChange, systemEnv } from '../../runtime/index.ts'

interface ReportRow {
  id: string
  task_id: string
  title: string
  book_title: string
  book_author: string
  language: Language
  snapshot_json: string
  created_at: number
  /**
   * Null without an import, and that alone makes a report the author's own.
   */
  official_book: string | null
}

export function getResearchReport(connection: Connection, id: string): ResearchReport | null {
  // An inner join would lose the author's own reports, which have no import.
  const row = connection
    .prepare<[string], ReportRow>(
      `SELECT report.*, official.book_json AS official_book
       FROM research_reports AS report LEFT JOIN official_report_imports AS official ON official.report_id = report.id
       WHERE report.id = ?`,
    )
    .get(id)
  if (!row) return null
  // The snapshot has to pass its schema, so one that doesn't fit throws here and doesn't reach the
  // caller. Deleted templates and those of another origin are left out.
  return {
    id: row.id,
    taskId: row.task_id,
    ...originOf(row.official_book),
    title: row.title,
    bookTitle: row.book_title,
    bookAuthor: row.book_author,
    language: row.language,
    snapshot: researchReportSnapshotSchema.parse(JSON.parse(row.snapshot_json)),
    templates: connection
      .prepare<[string], { id: string; title: string }>(
        `SELECT template.id, template.title
         FROM report_template_links AS link JOIN templates AS template ON template.id = link.template_id
         WHERE link.report_revision_id = ? AND template.deleted_at IS NULL AND template.origin = 'deconstruction'
         ORDER BY link.created_at, template.id`,
      )
      .all(id),
    createdAt: row.created_at,
  }
}

/**
 * What is missing or unusable in the stored book is left out, so the key is absent and not
 * undefined. '2026-05-01T00:00:00Z' becomes 1777593600000, while a date that can't be read gives
 * NaN and is dropped.
 */
function originOf(officialBook: string | null): Pick<ResearchReport, 'origin' | 'sourceUrl' | 'publishedAt'> {
  if (officialBook === null) return { origin: 'mine' }
  const { sourceUrl, publishedAt } = parsedRecord(officialBook)
  const time = typeof publishedAt === 'string' ? Date.parse(publishedAt) : Number.NaN
  return {
    origin: 'official',
    ...(typeof sourceUrl === 'string' && sourceUrl !== '' && { sourceUrl }),
    ...(!Number.isNaN(time) && { publishedAt: time }),
  }
}

/** The author's own reports, the newest first. */
export const readPersonalReports = (connection: Connection): PersonalReport[] => listReports(connection, 0)

/** Official ones that their reader has opened on this computer. */
export const readKeptReports = (connection: Connection): PersonalReport[] => listReports(connection, 1)

/**
 * `EXISTS` answers 0 or 1 in SQLite, so comparing it with the parameter lets one query serve both
 * lists. `bookId` is null as long as nobody has recognised the book. The id settles the order of
 * reports made at the same time.
 */
const listReports = (connection: Connection, isOfficial: 0 | 1): PersonalReport[] =>
  connection
    .prepare<[number], Omit<PersonalReport, 'genre' | 'tags'>>(
      `SELECT report.id, report.title, report.book_title AS bookTitle, report.book_author AS bookAuthor,
         report.language, report.created_at AS createdAt, book.book_id AS bookId
       FROM research_reports AS report LEFT JOIN research_book_identities AS book ON book.report_id = report.id
       WHERE EXISTS (SELECT 1 FROM official_report_imports WHERE report_id = report.id) = ?
       ORDER BY report.created_at DESC, report.id DESC`,
    )
    .all(isOfficial)
    .map((report) => ({ ...report, ...subjectOf(connection, report.id) }))

type Subject = Pick<PersonalReport, 'genre' | 'tags'>

/** Reports never change, and those on long books take long to read. */
const subjects = new WeakMap<Connection, Map<string, Subject>>()

/**
 * The weak outer map lets the entries go together with their connection. Ask only for a report
 * that is stored already: the empty answer for an unknown id would be remembered too.
 */
export function subjectOf(connection: Connection, reportId: string): Subject {
  let known = subjects.get(connection)
  if (!known) subjects.set(connection, (known = new Map<string, Subject>()))
  let subject = known.get(reportId)
  if (!subject) known.set(reportId, (subject = readSubject(connection, reportId)))
  return subject
}

/**
 * SQLite picks the metadata out, so the rest of a long snapshot never has to be parsed in
 * JavaScript. A missing report and a snapshot without metadata both go on as null.
 */
function readSubject(connection: Connection, reportId: string): Subject {
  const metadata = connection
    .prepare<[string], string | null>(
      `SELECT json_extract(snapshot_json, '$.metadata') FROM research_reports WHERE id = ?`,
    )
    .pluck()
    .get(reportId)
  const { genre, tags } = parsedRecord(metadata ?? null)
  // An empty genre counts as none, and tags that aren't strings are skipped one by one.
  return {
    genre: typeof genre === 'string' && genre !== '' ? genre : null,
    tags: Array.isArray(tags) ? tags.filter((tag) => typeof tag === 'string') : [],
  }
}

interface NewReport {
  taskId: string
  /** As it was asked for; the stored one is unique. */
  title: string
  bookTitle: string
  bookAuthor: string
  language: Language
  snapshot: ResearchReportSnapshot
  /**
   * Kept with the report; `retainOfficialReport` compares it later to notice that a published
   * report has changed.
   */
  requestHash: string
}

/** Stores a report once and for all. */
export function insertResearchReport(
  connection: Connection,
  report: NewReport,
  env: Env = systemEnv,
): { id: string; title: string } {
  const id = env.uuid()
  // No other report may be inserted between this search and the insert below, or the title could
  // be taken by then.
  const title = freeTitle(connection, report.title)
  connection
    .prepare(
      `INSERT INTO research_reports
         (id, task_id, title, book_title, book_author, language, snapshot_json, request_hash, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      id,
      report.taskId,
      title,
      report.bookTitle,
      report.bookAuthor,
      report.language,
      JSON.stringify(report.snapshot),
      report.requestHash,
      env.now(),
    )
  noteChange(connection, null, 'reports')
  // The title is answered too, as it may carry a number that wasn't asked for.
  return { id, title }
}

/**
 * Tries the title as it is, then with 2, 3 and so on until no report bears it. With 'Emma' and
 * 'Emma (2)' stored, another 'Emma' becomes 'Emma (3)'. The number is added to the title asked
 * for, so a taken 'Emma (2)' turns into 'Emma (2) (2)'. Official reports count as well, since all
 * share one table.
 */
function freeTitle(connection: Connection, title: string): string {
  const isTaken = connection
    .prepare<[string], number>('SELECT 1 FROM research_reports WHERE title = ?')
    .pluck()
  let free = title
  for (let number = 2; isTaken.get(free) !== undefined; number++) free = `${title} (${number})`
  return free
}

/** Whether somebody can read this part of a report. */
export const hasSection = (snapshot: ResearchReportSnapshot, place: ReportPlace): boolean =>
  place === 'body' || (snapshot.version === 4 && /\S/.test(snapshot[place] ?? ''))
