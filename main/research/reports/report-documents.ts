/*
 * Offers the reports of a conversation as Markdown documents that can be found and read by path.
 * `find` builds a path around each report's id, and `read` and `artifact` take the id out of it
 * again. The text is put together from the stored report at each reading.
 */
import { type ResearchReport, researchReportText } from '../../../shared/research/index.ts'
import { digestOf, DocumentError } from '../../assistant/calls/index.ts'
import {
  type DocumentFamily,
  documentPath,
  matchesLocator,
  parseDocumentPath,
  sameInAll,
} from '../../tools/index.ts'
import { getResearchReport } from './reports.ts'

/** The reports that a conversation has made. All others are found with `list_research`. */
export const reportTexts: DocumentFamily = {
  kind: 'research-report',
  foundIn: 'global',
  format: {
    type: 'markdown',
    texts: sameInAll({
      hint: 'Published research is immutable. Use web_fetch or read_research_source and write_deconstruction_report for new work.',
      example: '',
    }),
    maxChars: 1_000_000,
  },
  find(connection, { role, sessionId }, wanted) {
    // Any other role finds no reports here.
    if (role !== 'author') return []
    // A report belongs to a session through its task, whose owner is kept in
    // `research_run_owners`.
    const reports = connection
      .prepare(
        `SELECT r.id, r.title FROM research_reports r JOIN research_run_owners o ON o.task_id = r.task_id
         WHERE o.session_id = ? ORDER BY r.created_at DESC, r.id`,
      )
      .all(sessionId) as { id: string; title: string }[]
    return reports
      .map(({ id, title }) => ({
        path: documentPath('app', ['research', id, 'report.md']),
        locator: { kind: 'research-report', name: title },
      }))
      .filter(({ locator }) => matchesLocator(locator, wanted))
  },
  read(scope, path) {
    const report = scope.database.read((connection) => getResearchReport(connection, reportAt(path)))
    if (!report) throw new DocumentError('DOCUMENT_NOT_FOUND', 'This report was deleted.')
    const text = reportDocument(report)
    // With the path in the digest, two reports of the same text still differ in revision.
    return { text, revision: digestOf([path, text]) }
  },
  artifact: ({ path, locator }) => ({ kind: 'report', id: reportAt(path), title: locator.name }),
}

/**
 * `JSON.stringify` keeps each value on one line and escapes quotation marks, so no title can end
 * the head early: `title: "Emma (2)"`.
 */
export function reportDocument({ title, bookTitle, bookAuthor, snapshot, language }: ResearchReport): string {
  const head = Object.entries({ title, bookTitle, bookAuthor }).map(
    ([field, value]) => `${field}: ${JSON.stringify(value)}`,
  )
  return ['---', ...head, '---', '', researchReportText(snapshot, language)].join('\n')
}

/**
 * The counterpart of the path built in `find`: 'research' is segment 0, the id segment 1. A change
 * to one needs the same change to the other.
 */
const reportAt = (path: string): string => parseDocumentPath(path).segments[1]!
