import type { ChapterDetail, ChapterSummary, LatestChapter } from '../../../shared/novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { createLexicalContentFromPlainText } from '../documents/index.ts'
import { requireProjectId } from '../given-values.ts'
import {
  MAY_HOLD_WORDS,
  type DetailRow,
  detailFromRow,
  SUMMARY_COLUMNS,
  summaryFromRow,
  type SummaryRow,
} from './chapter-row.ts'
import { placeOf } from './place.ts'

/** What a chapter without text holds: one empty line. */
export const EMPTY_CONTENT = createLexicalContentFromPlainText('')

/** The chapters of a novel in their order. */
export function listChapters(connection: Connection, projectId: string): ChapterSummary[] {
  const rows = connection
    .prepare(
      `SELECT ${SUMMARY_COLUMNS} FROM chapters WHERE project_id = ? AND deleted_at IS NULL
       ORDER BY ${placeOf('chapters')}`,
    )
    .all(requireProjectId(projectId)) as SummaryRow[]
  return rows.map(summaryFromRow)
}

/** Renaming a chapter, or moving it, is no writing, and one without words comes behind all that have some. */
export const listLatestChapters = (
  connection: Connection,
  projectId: string,
  limit: number,
): LatestChapter[] =>
  connection
    .prepare(
      `SELECT chapters.id, title, order_index AS orderIndex, coalesce(word_count, 0) AS wordCount,
         coalesce(
           nullif(max(coalesce(last_local_edit_at, 0), coalesce(last_remote_edit_at, 0)), 0), created_at
         ) AS writtenAt, ${MAY_HOLD_WORDS} AS isWritten
       FROM chapters LEFT JOIN chapter_yjs_sync_state AS state ON state.chapter_id = chapters.id
       WHERE project_id = ? AND deleted_at IS NULL
       ORDER BY isWritten DESC, writtenAt DESC, order_index DESC LIMIT ?`,
    )
    .all(projectId, limit)
    .map((row) => ({ ...(row as LatestChapter), isWritten: Boolean((row as LatestChapter).isWritten) }))

/** A live chapter without its text, or null. */
export function readChapterSummary(connection: Connection, chapterId: string): ChapterSummary | null {
  const row = connection
    .prepare(`SELECT ${SUMMARY_COLUMNS} FROM chapters WHERE id = ? AND deleted_at IS NULL`)
    .get(chapterId) as SummaryRow | undefined
  return row ? summaryFromRow(row) : null
}

/** A live chapter with its text as of the last checkpoint, or null. */
export function readChapter(connection: Connection, chapterId: string): ChapterDetail | null {
  const row = connection
    .prepare(
      `SELECT ${SUMMARY_COLUMNS}, content, plain_text, text_hash, author_note, version FROM chapters
       WHERE id = ? AND deleted_at IS NULL`,
    )
    .get(chapterId) as DetailRow | undefined
  return row ? detailFromRow(row, EMPTY_CONTENT) : null
}

/** The chapter with its stored document state in base64, which no page ever needs. */
export function getChapter(
  connection: Connection,
  chapterId: string,
): (ChapterDetail & { yjsState: string | null }) | null {
  const chapter = readChapter(connection, chapterId)
  if (!chapter) return null
  const state = connection.prepare('SELECT yjs_state FROM chapters WHERE id = ?').pluck().get(chapterId)
  return { ...chapter, yjsState: Buffer.isBuffer(state) ? state.toString('base64') : null }
}

export function requireChapter(connection: Connection, chapterId: string): ChapterDetail {
  const chapter = readChapter(connection, chapterId)
  if (!chapter) throw new Error(`Chapter does not exist: ${chapterId}`)
  return chapter
}
