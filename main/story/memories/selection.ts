import { CONTEXT_MEMORY_BUDGETS } from '../../../shared/story/index.ts'
import { beforePlace, type ChapterPlace, isBefore, placeBehind } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'

// What of the memories goes into the assistant's context.

export interface MemoryEntry {
  id: string
  content: string
  visibleFromChapterId: string | null
  createdAt: number
}

interface MemorySelection {
  selected: MemoryEntry[]
  /** Visible ones that the budget left out. */
  omittedCount: number
  totalChars: number
  totalStored: number
  totalVisible: number
}

/** Those that hold at this chapter's place: a memory of a later chapter would tell the assistant what is to come. */
export function selectVisibleProjectMemories(
  connection: Connection,
  projectId: string,
  anchor: ChapterPlace,
): MemorySelection {
  const rows = statement(
    connection,
    `SELECT memories.id, memories.content, memories.visible_from_chapter_id AS visibleFromChapterId,
       memories.created_at AS createdAt,
       memories.visible_from_chapter_id IS NULL OR EXISTS (
         SELECT 1 FROM chapters WHERE chapters.id = memories.visible_from_chapter_id
           AND chapters.project_id = memories.project_id AND chapters.deleted_at IS NULL
           AND ${isBefore('chapters')}
       ) AS isVisible
     FROM agent_memories memories WHERE memories.project_id = @projectId AND memories.deleted_at IS NULL
     ORDER BY memories.created_at, memories.id`,
  ).all({ projectId, ...beforePlace(placeBehind(anchor)) }) as (MemoryEntry & { isVisible: 0 | 1 })[]
  const visible = rows
    .filter(({ isVisible }) => isVisible)
    .map(({ id, content, visibleFromChapterId, createdAt }) => ({
      id,
      content,
      visibleFromChapterId,
      createdAt,
    }))
  return {
    ...packByCharBudget(visible, CONTEXT_MEMORY_BUDGETS.project.maxContextChars),
    totalStored: rows.length,
  }
}

export function selectUserMemories(connection: Connection): MemorySelection {
  const rows = statement(
    connection,
    `SELECT id, content, NULL AS visibleFromChapterId, created_at AS createdAt FROM user_memories
     WHERE deleted_at IS NULL ORDER BY created_at, id`,
  ).all() as MemoryEntry[]
  return { ...packByCharBudget(rows, CONTEXT_MEMORY_BUDGETS.user.maxContextChars), totalStored: rows.length }
}

/** Skips what no longer fits, so that a later shorter memory still can; the first is always taken. */
function packByCharBudget(
  memories: readonly MemoryEntry[],
  budget: number,
): Omit<MemorySelection, 'totalStored'> {
  const selected: MemoryEntry[] = []
  let totalChars = 0
  for (const memory of memories) {
    const { length } = memory.content
    if (selected.length > 0 && totalChars + length > budget) continue
    selected.push(memory)
    totalChars += length
  }
  return {
    selected,
    omittedCount: memories.length - selected.length,
    totalChars,
    totalVisible: memories.length,
  }
}
