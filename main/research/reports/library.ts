/*
 * Lists the library: the author's own reports and the official editions are brought to one shape,
 * filtered, sorted and cut into pages. A request first takes what is known of the directory, then
 * stores newly recognised books, and only then reads the list, so that a fresh match already lends
 * its cover. A second request lists the reports that are linked to a project.
 */
import { z } from 'zod'
import {
  LIBRARY_PAGE_SIZE,
  type LibraryRequests,
  type LinkedReport,
  type OfficialDirectory,
  type ResearchLibraryEntry,
  type ResearchLibraryPage,
  type ResearchLibraryRequest,
} from '../../../shared/research/index.ts'
import { comparableText, LANGUAGES } from '../../../shared/text/index.ts'
import { answer } from '../../ipc/index.ts'
import { accessTo, type Connection, type DatabaseAccessor } from '../../runtime/index.ts'
import { researchPorts } from '../ports.ts'
import { findNewMatches, listOfficialEditions, officialTitle, rememberMatches } from './official.ts'
import { readPersonalReports } from './reports.ts'

/**
 * A page below 1 has to be refused here, because `listBookLibrary` limits the number only upwards.
 */
const libraryInput = z.strictObject({
  filter: z.enum(['mine', 'official', 'all']).optional(),
  query: z.string().max(300).optional(),
  language: z.enum(['all', ...LANGUAGES]).optional(),
  page: z.int().min(1).optional(),
}) satisfies z.ZodType<LibraryRequests['researchBooksList']['input']>

export function registerLibraryHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  answer('researchBooksList', libraryInput, async (request) => {
    // The author's own reports can be listed without the directory, so 'mine' doesn't ask for what
    // is missing. A request without a filter does.
    const directory = researchPorts.knownOfficialBooks(getDatabase(), request.filter !== 'mine')
    // Anything less than the whole directory would make `findNewMatches` take books that are
    // merely absent for unknown ones.
    if (directory.status === 'available') {
      const matches = read((connection) => findNewMatches(directory.books, readPersonalReports(connection)))
      // Awaited, because the list below reads the identities that are stored here.
      if (matches.length > 0) await write((connection) => rememberMatches(connection, matches))
    }
    return read((connection) => listBookLibrary(connection, request, directory))
  })
  answer('researchBooksProject', z.strictObject({ projectId: z.uuid() }), ({ projectId }) =>
    read((connection) => listProjectReports(connection, projectId)),
  )
}

/** The newest first. */
export function listBookLibrary(
  connection: Connection,
  { filter = 'all', query = '', language = 'all', page = 1 }: ResearchLibraryRequest,
  directory: OfficialDirectory = { books: [], status: 'notRequested' },
): ResearchLibraryPage {
  const wanted = comparableText(query.trim())
  // Needed for 'mine' too, since the author's own reports borrow their covers from the editions.
  // If several editions of a book bring a cover, the last one stays in the map.
  const editions = listOfficialEditions(connection, directory.books)
  // Every report on a book shows the same picture, whichever edition has brought it.
  const covers: Covers = new Map(
    editions.flatMap(({ book: { bookId, cover } }) =>
      cover ? [[bookId, { bookId, picture: cover }] as const] : [],
    ),
  )
  // The fields are joined before they are searched, so a query may run from a book's title into
  // its author. Equal times are ordered by key, which keeps an entry from moving between pages.
  const found = [
    ...(filter === 'official' ? [] : personalEntries(connection, covers)),
    ...(filter === 'mine' ? [] : officialEntries(editions, covers)),
  ]
    .filter((entry) => language === 'all' || entry.language === language)
    .filter(({ title, bookTitle, author, genre, tags }) =>
      comparableText([title, bookTitle, author, genre ?? '', ...tags].join(' ')).includes(wanted),
    )
    .sort((one, other) => other.updatedAt - one.updatedAt || one.key.localeCompare(other.key))
  // There is at least one page, even with nothing on it, and a number beyond the last shows the
  // last. With 20 entries a page, 21 make 2 pages: page 9 becomes 2, and the slice from 20 to 40
  // holds one entry.
  const last = Math.max(1, Math.ceil(found.length / LIBRARY_PAGE_SIZE))
  const shown = Math.min(page, last)
  return {
    items: found.slice((shown - 1) * LIBRARY_PAGE_SIZE, shown * LIBRARY_PAGE_SIZE),
    total: found.length,
    page: shown,
    cloudStatus: directory.status,
  }
}

type Covers = ReadonlyMap<string, ResearchLibraryEntry['cover']>

/**
 * The prefix keeps these keys apart from the report ids that `personalEntries` uses. Without a
 * `reportId` the edition isn't kept on this computer.
 */
const officialEntries = (
  editions: ReturnType<typeof listOfficialEditions>,
  covers: Covers,
): ResearchLibraryEntry[] =>
  editions.map(({ book, reportId = null }) => ({
    key: `official:${book.pairId}`,
    origin: 'official',
    reportId,
    title: officialTitle(book),
    bookTitle: book.title,
    author: book.author,
    language: book.reportLanguage,
    genre: book.genre,
    tags: book.tags,
    updatedAt: Date.parse(book.publishedAt),
    official: { bookId: book.bookId, pairId: book.pairId },
    cover: covers.get(book.bookId) ?? null,
  }))

/**
 * A report on a book that isn't recognised has no `bookId` and hence no cover.
 */
const personalEntries = (connection: Connection, covers: Covers): ResearchLibraryEntry[] =>
  readPersonalReports(connection).map(
    ({ id, title, bookTitle, bookAuthor, bookId, language, genre, tags, createdAt }) => ({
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
      official: null,
      cover: (bookId !== null && covers.get(bookId)) || null,
    }),
  )

/**
 * The join with `projects` leaves the list empty for a deleted project, even if its links are
 * still stored.
 */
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
