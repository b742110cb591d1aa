/*
 * Lists imported books or research reports for the author to pick from, filtered by a query and
 * cut into pages. The kind selects a loader, which reads its rows in their final order and turns
 * them into entries holding a cursor id, a text to search and the item to show. Matching and
 * paging then happen in memory, so each call reads the full list of its kind.
 */
import type { RequestInput, RequestResult } from '../../../shared/requests/index.ts'
import type { ResearchCatalogItem } from '../../../shared/research/index.ts'
import { comparableText } from '../../../shared/text/index.ts'
import type { Connection } from '../../runtime/index.ts'

interface Entry {
  /**
   * Serves as the cursor. For a book it is the id of the source, which stays the same when the
   * latest revision changes.
   */
  id: string
  /** Where the words of the author are looked for. */
  text: string
  item: ResearchCatalogItem
}

/** What a message can point at, newest first. SQLite finds only English words whatever their capitals. */
export function listResearchCatalog(
  connection: Connection,
  { kind, query = '', limit = 30, cursor }: RequestInput<'researchCatalogList'>,
): RequestResult<'researchCatalogList'> {
  const wanted = comparableText(query.trim())
  const all = LISTS[kind](connection)
  // A missing cursor gives -1 + 1 = 0, a cursor at index 1 gives 2, the entry after it. The cursor
  // is looked up before filtering, so it is found even if its entry does not match the query.
  const from = cursor === undefined ? 0 : all.findIndex(({ id }) => id === cursor) + 1
  // An id that has left the list also comes out as 0. Without this check the caller would get the
  // first page again in place of an end.
  const isLost = cursor !== undefined && from === 0
  const found = isLost ? [] : all.slice(from).filter(({ text }) => comparableText(text).includes(wanted))
  // Keeps the page between 1 and 100: a limit of 0 becomes 1, and 500 becomes 100.
  const size = Math.min(100, Math.max(1, limit))
  const shown = found.slice(0, size)
  // With a size of 30, 31 matches give the id of the 30th as the next cursor, and exactly 30 give
  // null, so no empty page follows.
  return {
    items: shown.map(({ item }) => item),
    nextCursor: found.length > size ? (shown.at(-1)?.id ?? null) : null,
  }
}

/**
 * Leaves out empty parts along with their separator: "Salt" without an author stays "Salt".
 */
const joined = (...texts: string[]) => texts.filter(Boolean).join(' · ')

const LISTS = {
  source(connection: Connection): Entry[] {
    // The join takes the latest revision alone, so a source appears once. Ordering by id as well
    // settles equal creation times; the cursor depends on an order that is the same in each call.
    const rows = connection
      .prepare(
        `SELECT s.id, r.id AS revisionId, r.title, r.book_author AS author, r.chapter_count AS chapters,
           s.created_at AS createdAt
         FROM reference_sources s JOIN reference_source_revisions r ON r.id = s.latest_revision_id
         WHERE s.deleted_at IS NULL ORDER BY s.created_at DESC, s.id DESC`,
      )
      .all() as {
      id: string
      revisionId: string
      title: string
      author: string
      chapters: number
      createdAt: number
    }[]
    return rows.map(({ id, revisionId, title, author, chapters, createdAt }) => {
      const label = joined(title, author)
      // The key and the reference name the revision, so a message points at the text as it was
      // when chosen.
      return {
        id,
        text: `${title} ${author}`,
        item: {
          key: `research_source:${revisionId}`,
          label,
          description: String(chapters),
          createdAt,
          reference: { type: 'research_source', sourceId: id, revisionId, label },
        },
      }
    })
  },
  report(connection: Connection): Entry[] {
    const rows = connection
      .prepare(
        `SELECT id, title, book_title AS bookTitle, book_author AS author, created_at AS createdAt FROM research_reports
         ORDER BY created_at DESC, id DESC`,
      )
      .all() as { id: string; title: string; bookTitle: string; author: string; createdAt: number }[]
    // The search also covers the book's title and author, which are shown in the description and
    // not in the label.
    return rows.map(({ id, title, bookTitle, author, createdAt }) => ({
      id,
      text: `${title} ${bookTitle} ${author}`,
      item: {
        key: `research_report:${id}`,
        label: title,
        description: joined(bookTitle, author),
        createdAt,
        reference: { type: 'research_report', reportId: id, sectionId: 'body', label: title },
      },
    }))
  },
}
