import { parsedRecord } from '../../../shared/json.ts'
import {
  type OfficialBook,
  type OfficialPair,
  type PersonalReport,
  researchBookIdentity,
} from '../../../shared/research/index.ts'
import {
  type Connection,
  digestOf,
  type Env,
  runInTransaction,
  statement,
  systemEnv,
} from '../../runtime/index.ts'
import { insertResearchReport, subjectOf } from './reports.ts'

/**
 * Keeps an official report among those on this computer, where it stays readable whatever becomes of it elsewhere. Answers
 * its id here. A published edition never changes: one that has is refused.
 */
export function retainOfficialReport(
  connection: Connection,
  { book, snapshot }: Pick<OfficialPair, 'book' | 'snapshot'>,
  env: Env = systemEnv,
): string {
  return runInTransaction(connection, () => {
    const requestHash = digestOf(snapshot)
    const kept = statement(
      connection,
      `SELECT report.id, report.request_hash AS requestHash
       FROM official_report_imports official JOIN research_reports report ON report.id = official.report_id
       WHERE official.pair_id = ?`,
    ).get(book.pairId) as { id: string; requestHash: string } | undefined
    if (kept) {
      if (kept.requestHash !== requestHash) throw new Error('A published report has changed.')
      return kept.id
    }
    // Every report belongs to a task. This one was done elsewhere.
    const taskId = env.uuid()
    statement(
      connection,
      `INSERT INTO deconstruction_tasks (
         id, create_intent_id, request_hash, config_json, config_hash, status, phase, queue_order, created_at, updated_at
       ) VALUES (@taskId, @taskId, '', '{}', '', 'completed', 'report', 0, @now, @now)`,
    ).run({ taskId, now: env.now() })
    const { id } = insertResearchReport(
      connection,
      {
        taskId,
        title: officialTitle(book),
        bookTitle: book.title,
        bookAuthor: book.author,
        language: book.reportLanguage,
        snapshot,
        requestHash,
      },
      env,
    )
    statement(
      connection,
      `INSERT INTO official_report_imports (pair_id, report_id, book_id, source_url, book_json)
       VALUES (?, ?, ?, ?, ?)`,
    ).run(book.pairId, id, book.bookId, book.sourceUrl, JSON.stringify(book))
    return id
  })
}

export const officialTitle = ({ title, researchFocus }: OfficialBook): string =>
  [title, researchFocus].filter(Boolean).join(' · ')

/** The official reports on this computer, with the books as they were published. */
export const listRetainedBooks = (connection: Connection): { book: OfficialBook; reportId: string }[] =>
  (
    statement(
      connection,
      'SELECT report_id AS reportId, book_json AS book FROM official_report_imports',
    ).all() as { reportId: string; book: string }[]
  ).flatMap(({ reportId, book }) => {
    const record = parsedRecord(book) as Partial<OfficialBook>
    // Earlier versions have stored less of them. The report itself knows what kind of book it is about.
    const isWhole = record.pairId && record.bookId && record.title && record.template && record.reportLanguage
    return isWhole
      ? { reportId, book: { ...subjectOf(connection, reportId), ...record } as OfficialBook }
      : []
  })

/** Those in the directory, and those that have left it since they were opened here. */
export function listOfficialEditions(
  connection: Connection,
  listed: readonly OfficialBook[],
): { book: OfficialBook; reportId: string | undefined }[] {
  const retained = listRetainedBooks(connection)
  const reportIds = new Map(retained.map(({ book, reportId }) => [book.pairId, reportId]))
  const books = new Map([...retained.map(({ book }) => book), ...listed].map((book) => [book.pairId, book]))
  return [...books.values()].map((book) => ({ book, reportId: reportIds.get(book.pairId) }))
}

/**
 * The author's own reports on books that a whole directory holds under another id, or that nobody has recognised yet. Two
 * books of one name and author leave it open which is meant.
 */
export function findNewMatches(
  books: readonly OfficialBook[],
  reports: readonly PersonalReport[],
): { reportId: string; bookId: string }[] {
  const known = new Set(books.map(({ bookId }) => bookId))
  const unmatched = reports.filter(({ bookId }) => bookId === null || !known.has(bookId))
  if (unmatched.length === 0) return []
  const byIdentity = new Map<string, string | null>()
  for (const { bookId, title, author } of books) {
    const identity = researchBookIdentity(title, author)
    const other = byIdentity.get(identity)
    byIdentity.set(identity, other === undefined || other === bookId ? bookId : null)
  }
  return unmatched.flatMap(({ id, bookTitle, bookAuthor }) => {
    const match = byIdentity.get(researchBookIdentity(bookTitle, bookAuthor))
    return match ? { reportId: id, bookId: match } : []
  })
}

/** Once recognised, a book stays so, also while the directory can't be read. */
export function rememberMatches(
  connection: Connection,
  matches: readonly { reportId: string; bookId: string }[],
): void {
  for (const match of matches)
    statement(
      connection,
      `INSERT INTO research_book_identities (report_id, book_id)
       SELECT id, @bookId FROM research_reports WHERE id = @reportId
       ON CONFLICT DO UPDATE SET book_id = excluded.book_id`,
    ).run(match)
}
