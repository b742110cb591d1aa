import { z } from 'zod'
import {
  LIBRARY_PAGE_SIZE,
  type LibraryRequests,
  type LinkedReport,
  type ResearchLibraryEntry,
  type ResearchLibraryPage,
  type ResearchLibraryRequest,
} from '../../../shared/research/index.ts'
import { comparableText, LANGUAGES } from '../../../shared/text/index.ts'
import { answer } from '../../ipc/index.ts'
import { accessTo, type Connection, type DatabaseAccessor, definePorts } from '../../runtime/index.ts'
import { readPersonalReports } from './reports.ts'

interface LibraryPorts {
  /** Reports that come with the program's service. */
  listOfficialReports(connection: Connection): ResearchLibraryEntry[]
}

export const { ports, connect: connectLibraryPorts } = definePorts<LibraryPorts>({
  listOfficialReports: () => [],
})

const libraryInput = z.strictObject({
  filter: z.enum(['mine', 'official', 'all']).optional(),
  query: z.string().max(300).optional(),
  language: z.enum(['all', ...LANGUAGES]).optional(),
  page: z.int().min(1).optional(),
}) satisfies z.ZodType<LibraryRequests['researchBooksList']['input']>

export function registerLibraryHandlers(getDatabase: DatabaseAccessor): void {
  const { read } = accessTo(getDatabase)
  answer('researchBooksList', libraryInput, (request) =>
    read((connection) => listBookLibrary(connection, request)),
  )
  answer('researchBooksProject', z.strictObject({ projectId: z.uuid() }), ({ projectId }) =>
    read((connection) => listProjectReports(connection, projectId)),
  )
}

/** The newest first. */
export function listBookLibrary(
  connection: Connection,
  { filter = 'all', query = '', language = 'all', page = 1 }: ResearchLibraryRequest,
): ResearchLibraryPage {
  const wanted = comparableText(query.trim())
  const found = [
    ...(filter === 'official' ? [] : personalEntries(connection)),
    ...(filter === 'mine' ? [] : ports.listOfficialReports(connection)),
  ]
    .filter((entry) => language === 'all' || entry.language === language)
    .filter(({ title, bookTitle, author, genre, tags }) =>
      comparableText([title, bookTitle, author, genre ?? '', ...tags].join(' ')).includes(wanted),
    )
    .sort((one, other) => other.updatedAt - one.updatedAt || one.key.localeCompare(other.key))
  const last = Math.max(1, Math.ceil(found.length / LIBRARY_PAGE_SIZE))
  const shown = Math.min(page, last)
  return {
    items: found.slice((shown - 1) * LIBRARY_PAGE_SIZE, shown * LIBRARY_PAGE_SIZE),
    total: found.length,
    page: shown,
  }
}

const personalEntries = (connection: Connection): ResearchLibraryEntry[] =>
  readPersonalReports(connection).map(
    ({ id, title, bookTitle, bookAuthor, language, genre, tags, createdAt }) => ({
      key: id,
      origin: 'mine',
      reportId: id,
      title,
      bookTitle,
      author: bookAuthor,
      language,
      genre,
      tags,
      updatedAt: createdAt,
    }),
  )

const listProjectReports = (connection: Connection, projectId: string): LinkedReport[] =>
  connection
    .prepare<[string], LinkedReport>(
      `SELECT report.id, report.title, report.book_title AS bookTitle, report.book_author AS bookAuthor
       FROM project_research_reports AS link
         JOIN research_reports AS report ON report.id = link.report_id
         JOIN projects AS project ON project.id = link.project_id AND project.deleted_at IS NULL
       WHERE link.project_id = ? ORDER BY link.created_at DESC, report.id`,
    )
    .all(projectId)
