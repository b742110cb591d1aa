import { type Connection, statement } from '../../runtime/index.ts'

/** A place in the book from which one reads: a chapter, or the last one with text. */
export interface ChapterAnchor {
  /** Null at the writing frontier. */
  chapterId: string | null
  orderIndex: number
  source: 'explicit' | 'frontier'
}

export interface ChapterAnchorRow {
  chapterId: string
  title: string
  orderIndex: number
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

/** What counts as no text, as `String.prototype.trim` has it. */
const BLANKS = `char(9, 10, 11, 12, 13, 32, 160, 5760, 8192, 8193, 8194, 8195, 8196, 8197, 8198, 8199, 8200, 8201, 8202,
  8232, 8233, 8239, 8287, 12288, 65279)`

/**
 * Whether a row of `chapters` holds text. Counted words say so without a look at the text itself; text without
 * words is punctuation, or rare.
 */
export const HOLDS_TEXT = `CASE WHEN word_count > 0 THEN 1 ELSE trim(coalesce(plain_text, ''), ${BLANKS}) <> '' END`

/**
 * The place of the last chapter with text, 0 when there is none. What an author types reaches the rows of the
 * chapters in the next pause: handlers await `storeLatestWords` first.
 */
export function getWritingFrontierOrder(connection: Connection, projectId: string): number {
  return resolveFrontierChapter(connection, projectId).orderIndex
}

export function resolveFrontierChapter(
  connection: Connection,
  projectId: string,
): { id: string | null; orderIndex: number } {
  const row = statement(
    connection,
    `SELECT id, order_index AS orderIndex FROM chapters
     WHERE project_id = ? AND deleted_at IS NULL AND ${HOLDS_TEXT}
     ORDER BY order_index DESC, id LIMIT 1`,
  ).get(projectId.trim()) as { id: string; orderIndex: number } | undefined
  return row ?? { id: null, orderIndex: 0 }
}

export function findChapterAnchorRow(
  connection: Connection,
  projectId: string,
  chapterId: string,
): ChapterAnchorRow | null {
  const row = statement(
    connection,
    `SELECT id AS chapterId, title, order_index AS orderIndex FROM chapters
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
    const orderIndex = getWritingFrontierOrder(connection, projectId)
    return { chapterId: null, orderIndex, source: 'frontier' }
  }
  const row = findChapterAnchorRow(connection, projectId, id)
  if (!row) throw new ChapterAnchorNotFoundError(id)
  return { chapterId: row.chapterId, orderIndex: row.orderIndex, source: 'explicit' }
}

/** The place before which a chapter's own facts are not known yet. */
export function requireEntryOrder(connection: Connection, projectId: string, chapterId: string): number {
  const row = findChapterAnchorRow(connection, projectId, chapterId)
  if (!row) throw new ChapterAnchorNotFoundError(chapterId.trim())
  return row.orderIndex
}

export function resolveAnchor(
  connection: Connection,
  projectId: string,
  chapterId?: string | null,
): Pick<ChapterAnchor, 'chapterId' | 'orderIndex'> {
  const { chapterId: id, orderIndex } = resolveChapterAnchor(connection, projectId, chapterId)
  return { chapterId: id, orderIndex }
}

/**
 * The chapter from which an author's own record holds: the given one, else the frontier. Null when nothing is
 * written yet, and the record then holds from the beginning.
 */
export function resolveRecordAnchor(
  connection: Connection,
  projectId: string,
  sourceChapterId: string | null | undefined,
  frontier: { id: string | null },
): string | null {
  const id = sourceChapterId?.trim()
  if (!id) return frontier.id
  const row = findChapterAnchorRow(connection, projectId, id)
  if (!row) throw new Error(`章节不存在或已删除：${id}`)
  return row.chapterId
}
