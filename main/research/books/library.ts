/*
 * Keeps books as rows of three tables: a source, its revisions, and the chapters of each revision.
 * writeReferenceRevision fills them together, and the two reading functions join them again with
 * the shared COLUMNS. A source points at its latest revision, which is the one the list shows,
 * while an older one can still be fetched by its id. Whether a text can be read just now is no
 * column: that is asked of the texts held in memory.
 */
import type { ReferenceSource, ReferenceSourceSummary } from '../../../shared/research/index.ts'
import { type Connection, type Env, noteChange, systemEnv } from '../../runtime/index.ts'
import { isTextHeld } from './held-texts.ts'

// Of a book the disk has who it is and how it is divided, never a sentence. Each time another text is brought it gets a new
// revision; research belongs to a revision, so no later edition changes what was read.

interface NewRevision {
  /** Of a book that is known already. */
  sourceId?: string
  revisionId?: string
  title: string
  bookAuthor: string
  document: {
    format: ReferenceSource['format']
    structure: ReferenceSource['structure']
    contentHash: string
    parserVersion: string
    chapters: readonly { title: string; charCount: number }[]
  }
  /** Of chapters that had ids before: those that were read on the web. */
  identities?: readonly { id: string; ordinal: number }[]
  acquisition?: object
}

/** Call it in a write. Answers the id of the revision. */
export function writeReferenceRevision(
  connection: Connection,
  input: NewRevision,
  env: Env = systemEnv,
): string {
  const { title, bookAuthor, document, identities, acquisition } = input
  const { chapters } = document
  const sourceId = input.sourceId ?? env.uuid()
  const revisionId = input.revisionId ?? env.uuid()
  const now = env.now()
  const charCount = chapters.reduce((sum, chapter) => sum + chapter.charCount, 0)
  // Thrown before anything is written. A single chapter may be empty as long as the book has some
  // characters. Identities are matched to chapters by position, so both lists must be equally
  // long.
  if (charCount === 0 || (identities && identities.length !== chapters.length))
    throw new Error('Reference document is empty or inconsistent.')
  // The source already points at the new revision before that revision has its row, so both
  // statements have to be in the same write.
  if (input.sourceId) {
    const isLive = connection.prepare('SELECT 1 FROM reference_sources WHERE id = ? AND deleted_at IS NULL')
    if (!isLive.get(sourceId)) throw new Error('Reference source is unavailable.')
    connection
      .prepare('UPDATE reference_sources SET latest_revision_id = ? WHERE id = ?')
      .run(revisionId, sourceId)
  } else
    connection
      .prepare('INSERT INTO reference_sources (id, latest_revision_id, created_at) VALUES (?, ?, ?)')
      .run(sourceId, revisionId, now)
  connection
    .prepare(
      `INSERT INTO reference_source_revisions (id, source_id, title, book_author, format, structure, content_hash,
         parser_version, acquisition_json, chapter_count, char_count, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      revisionId,
      sourceId,
      title,
      bookAuthor,
      document.format,
      document.structure,
      document.contentHash,
      document.parserVersion,
      acquisition ? JSON.stringify(acquisition) : null,
      chapters.length,
      charCount,
      now,
    )
  const insertChapter = connection.prepare(
    'INSERT INTO reference_source_chapters (id, revision_id, ordinal, title, char_count) VALUES (?, ?, ?, ?, ?)',
  )
  chapters.forEach((chapter, at) => {
    // Chapters with identities keep their own ordinals, which may have gaps: the third entry can
    // be stored as ordinal 4. Otherwise the ordinal is the index in the list, and
    // readRunImportChapter later uses it to find the body in the held text.
    const { id, ordinal } = identities?.[at] ?? { id: env.uuid(), ordinal: at }
    insertChapter.run(id, revisionId, ordinal, chapter.title, chapter.charCount)
  })
  noteChange(connection, null, 'reports')
  return revisionId
}

/** A text without headings is one chapter, which is called as the book is. */
export const CHAPTER_TITLE = "CASE r.structure WHEN 'text' THEN r.title ELSE c.title END"

/**
 * A query that uses these has to call the sources s and the revisions r.
 */
const COLUMNS = `s.id, r.id AS revisionId, r.title, r.book_author AS bookAuthor, r.format, r.structure,
  r.chapter_count AS chapterCount, r.char_count AS charCount, r.created_at AS createdAt,
  s.deleted_at IS NOT NULL AS isDeleted`

type SummaryRow = Omit<ReferenceSourceSummary, 'deletionPending' | 'hasText'> & { isDeleted: number }

/**
 * SQLite answers 0 or 1 for isDeleted. With 0 nothing is spread, so deletionPending is absent
 * rather than false.
 */
const toSummary = ({ isDeleted, ...row }: SummaryRow): ReferenceSourceSummary => ({
  ...row,
  ...(isDeleted && { deletionPending: true }),
  hasText: isTextHeld(row.revisionId),
})

/**
 * Does not ask whether the book is deleted: such a revision is still found, marked with
 * deletionPending. An unknown id gives null.
 */
export function getReferenceSource(connection: Connection, revisionId: string): ReferenceSource | null {
  const row = connection
    .prepare(
      `SELECT ${COLUMNS}, r.content_hash AS contentHash, r.parser_version AS parserVersion
       FROM reference_source_revisions r JOIN reference_sources s ON s.id = r.source_id WHERE r.id = ?`,
    )
    .get(revisionId) as (SummaryRow & Pick<ReferenceSource, 'contentHash' | 'parserVersion'>) | undefined
  if (!row) return null
  const chapters = connection
    .prepare(
      `SELECT c.id, c.ordinal, ${CHAPTER_TITLE} AS title, c.char_count AS charCount
       FROM reference_source_chapters c JOIN reference_source_revisions r ON r.id = c.revision_id
       WHERE r.id = ? ORDER BY c.ordinal`,
    )
    .all(revisionId) as ReferenceSource['chapters']
  const { contentHash, parserVersion, ...summary } = row
  return { ...toSummary(summary), contentHash, parserVersion, chapters }
}

/** Newest first; a deleted book stays in the list until nothing is left of it. */
export function listReferenceSources(
  connection: Connection,
  { cursor, limit = 30 }: { cursor?: string; limit?: number } = {},
): { items: ReferenceSourceSummary[]; nextCursor: string | null } {
  // A limit of 0 becomes 1, and one of 500 becomes 100.
  const size = Math.min(100, Math.max(1, limit))
  // Asks for one row more than the page holds, which shows whether another page follows. The id
  // decides between books of the same moment, so the order is fixed and the cursor skips none of
  // them.
  const rows = connection
    .prepare(
      `SELECT ${COLUMNS}
       FROM reference_sources s JOIN reference_source_revisions r ON r.id = s.latest_revision_id
       WHERE (s.deleted_at IS NULL OR EXISTS (
           SELECT 1 FROM research_cleanup_jobs j WHERE j.source_id = s.id AND j.state = 'pending'))
         AND (@cursor IS NULL
           OR (s.created_at, s.id) < (SELECT created_at, id FROM reference_sources WHERE id = @cursor))
       ORDER BY s.created_at DESC, s.id DESC LIMIT @size + 1`,
    )
    .all({ cursor: cursor ?? null, size }) as SummaryRow[]
  const items = rows.slice(0, size).map(toSummary)
  // With a size of 30 and 31 rows found, the cursor is the id of the 30th. The comparison in the
  // query is strict, so the next page begins with the 31st.
  return { items, nextCursor: rows.length > size ? (items.at(-1)?.id ?? null) : null }
}
