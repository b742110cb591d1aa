import { refusal } from '../../ipc/index.ts'
import { BEGINNING, type ChapterPlace, latestFirst, NO_TEXT, placeColumns } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'

/** A place in the book from which one reads: a chapter, or the last one with text. */
export interface ChapterAnchor {
  /** Null at the writing frontier. */
  chapterId: string | null
  place: ChapterPlace
  source: 'explicit' | 'frontier'
}

export interface ChapterAnchorRow extends ChapterPlace {
  title: string
}

/** Its message is for the assistant's model; pages are told "NOT_FOUND". */
export class ChapterAnchorNotFoundError extends Error {
  override readonly name = 'ChapterAnchorNotFoundError'
  readonly code = 'CHAPTER_ANCHOR_NOT_FOUND'

  constructor(readonly chapterId: string) {
    super(
      `章节 ${chapterId} 在本作品中不存在或已删除，无法作为锚点。用 list_chapters 确认章节 id；省略这个参数表示按当前写作进度读取。`,
    )
  }
}

/**
 * Whether a row of `chapters` holds text. Its index says so, and no text is read. One that has yet to come from another
 * computer was there when the chapter was settled.
 */
export const HOLDS_TEXT = `coalesce(text_hash <> '${NO_TEXT}', continuity_content_hash IS NOT NULL)`

/** The place of the last chapter with text, or the beginning. Asked for through `accessToWords`, it is never out of date. */
export function getWritingFrontierOrder(connection: Connection, projectId: string): ChapterPlace {
  return resolveFrontierChapter(connection, projectId) ?? BEGINNING
}

/** The last chapter with text; null while nothing is written. */
export function resolveFrontierChapter(connection: Connection, projectId: string): ChapterPlace | null {
  const place = statement(
    connection,
    `SELECT ${placeColumns('chapters')} FROM chapters
     WHERE project_id = ? AND deleted_at IS NULL AND ${HOLDS_TEXT}
     ORDER BY ${latestFirst('chapters')} LIMIT 1`,
  ).get(projectId.trim()) as ChapterPlace | undefined
  return place ?? null
}

export function findChapterAnchorRow(
  connection: Connection,
  projectId: string,
  chapterId: string,
): ChapterAnchorRow | null {
  const row = statement(
    connection,
    `SELECT ${placeColumns('chapters')}, title FROM chapters
     WHERE id = ? AND project_id = ? AND deleted_at IS NULL`,
  ).get(chapterId.trim(), projectId.trim()) as ChapterAnchorRow | undefined
  return row ?? null
}

/** A blank id means the writing frontier; one that names no live chapter of the novel is refused. */
export function resolveChapterAnchor(
  connection: Connection,
  projectId: string,
  chapterId?: string | null,
): ChapterAnchor {
  const id = chapterId?.trim()
  if (!id) {
    return { chapterId: null, place: getWritingFrontierOrder(connection, projectId), source: 'frontier' }
  }
  const place = findChapterAnchorRow(connection, projectId, id)
  if (!place) throw new ChapterAnchorNotFoundError(id)
  return { chapterId: place.id, place, source: 'explicit' }
}

/** The place before which a chapter's own facts are not known yet. */
export function requireEntryOrder(
  connection: Connection,
  projectId: string,
  chapterId: string,
): ChapterPlace {
  const place = findChapterAnchorRow(connection, projectId, chapterId)
  if (!place) throw new ChapterAnchorNotFoundError(chapterId.trim())
  return place
}

/**
 * The chapter from which an author's own record holds: the given one, else the frontier. Null when nothing is
 * written yet, and the record then holds from the beginning.
 */
export function resolveRecordAnchor(
  connection: Connection,
  projectId: string,
  sourceChapterId: string | null | undefined,
  frontier: { id: string } | null,
): string | null {
  const id = sourceChapterId?.trim()
  if (!id) return frontier?.id ?? null
  const row = findChapterAnchorRow(connection, projectId, id)
  if (!row) throw refusal('gone', `章节不存在或已删除：${id}`)
  return row.id
}
