import { type DanglingLedger, readDanglingLedgerForChapter } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { type ChapterAnchorRow, findChapterAnchorRow } from '../facts/index.ts'

/** What a chapter begins with, for whoever is about to plan or write it. Nothing that it or a later one tells counts. */
export interface EntrySceneState {
  target: ChapterAnchorRow
  /** The one before, also when it has no text yet; null for the first. */
  previousChapter: (ChapterAnchorRow & { totalChars: number }) | null
  /** What the ledger still says of the chapter itself although its text has changed since. */
  danglingLedger: DanglingLedger | null
}

export function resolveEntrySceneState(
  connection: Connection,
  projectId: string,
  { chapterId }: { chapterId: string },
): EntrySceneState {
  const target = resolveTargetChapter(connection, projectId, chapterId)
  return {
    target,
    previousChapter: readPreviousChapter(connection, projectId, target.orderIndex),
    danglingLedger: readDanglingLedgerForChapter(connection, projectId, target.chapterId),
  }
}

function resolveTargetChapter(
  connection: Connection,
  projectId: string,
  chapterId: string,
): ChapterAnchorRow {
  const id = chapterId.trim()
  if (!id) throw new Error('必须提供目标章节的 chapterId：判据包严格按目标章的入口时点读取，没有默认章节。')
  const target = findChapterAnchorRow(connection, projectId, id)
  if (!target)
    throw new Error(
      `目标章节不存在或不属于当前作品：${id}。请先用 list_chapters 获取每一章的 chapterId 和序号。`,
    )
  return target
}

function readPreviousChapter(connection: Connection, projectId: string, orderIndex: number) {
  const row = statement(
    connection,
    `SELECT id AS chapterId, title, order_index AS orderIndex, coalesce(plain_text, '') AS plainText
     FROM chapters WHERE project_id = ? AND deleted_at IS NULL AND order_index < ?
     ORDER BY order_index DESC LIMIT 1`,
  ).get(projectId, orderIndex) as (ChapterAnchorRow & { plainText: string }) | undefined
  if (!row) return null
  // The database would count code points.
  const { plainText, ...previous } = row
  return { ...previous, totalChars: plainText.length }
}
