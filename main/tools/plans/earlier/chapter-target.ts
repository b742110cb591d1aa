/*
 * Turns an id, a number or both into the id of a chapter in the project, and refuses with
 * INVALID_REFERENCE where that fails; an id takes precedence, and a number beside it must agree.
 */
import { DocumentError } from '../../../assistant/calls/index.ts'
import { type Connection, statement } from '../../../runtime/index.ts'
import { findPlannedChapter } from '../names.ts'

/** How tools of earlier versions named a chapter: by its id, by its number in the novel, or by both. */
export interface ChapterTarget {
  chapterId?: string
  orderIndex?: number
}

/** Refuses what names no chapter of the novel, or two. */
export function resolveProjectChapterId(
  connection: Connection,
  projectId: string,
  target: ChapterTarget,
): string {
  // A blank id counts as not given, so the number decides.
  const chapterId = target.chapterId?.trim()
  const { orderIndex } = target
  if (chapterId) {
    const actual = findPlannedChapter(connection, projectId, chapterId)?.orderIndex
    if (actual === undefined) refuse('目标章节不在当前作品中。')
    assertChapterTargetConsistency({ chapterId, orderIndex }, actual)
    return chapterId
  }
  if (typeof orderIndex !== 'number') refuse('需要提供 chapterId 或 orderIndex 指定目标章节。')
  if (!Number.isInteger(orderIndex) || orderIndex < 1)
    refuse('章节序号从 1 开始；第 1 章的 orderIndex 是 1，不是 0。')
  // Deleted chapters are passed over, so a number finds the chapter that holds it now.
  const numbered = statement(
    connection,
    'SELECT id FROM chapters WHERE project_id = ? AND order_index = ? AND deleted_at IS NULL',
  )
    .pluck()
    .get(projectId, orderIndex) as string | undefined
  return numbered ?? refuse(`未找到序号为 ${orderIndex} 的章节。`)
}

export function assertChapterTargetConsistency(
  { chapterId, orderIndex }: ChapterTarget,
  actualOrderIndex: number,
): void {
  // Passes unless both are given: the id of chapter 1 is refused with orderIndex 2, but not with 1
  // or none.
  if (chapterId?.trim() && typeof orderIndex === 'number' && orderIndex !== actualOrderIndex)
    refuse(
      'chapterId 与 orderIndex 指向不同章节，本次调用未执行。请调用 list_chapters 核对后，只传 chapterId 或 orderIndex，或传入一致的值。',
    )
}

function refuse(message: string): never {
  throw new DocumentError('INVALID_REFERENCE', message)
}
