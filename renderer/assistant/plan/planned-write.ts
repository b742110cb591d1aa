import { PROSE_WRITERS, type WritingPlan } from '../../../shared/assistant/index.ts'
import type { AssistantTurnItem, ToolItem, ToolItemState } from '../../../shared/assistant/turn/index.ts'
import { documentOf } from '../cards/documents/index.ts'

type Chapters = Pick<WritingPlan, 'chapters'>

const IN_FLIGHT: ReadonlySet<ToolItemState> = new Set([
  'receiving_input',
  'awaiting_execution',
  'approval_required',
  'running',
])

/** The chapter of the plan that these steps are writing now. */
export function findPlannedWrite(items: readonly AssistantTurnItem[], plan: Chapters): string | undefined {
  const call = items.findLast(
    (item): item is ToolItem =>
      item.kind === 'tool' && IN_FLIGHT.has(item.state) && plannedChapterOf(item, plan) !== undefined,
  )
  return call && plannedChapterOf(call, plan)
}

/** Which chapter of the plan these steps are at, from 1 on; undefined when they have nothing to do with it. */
export function planProgress(
  items: readonly AssistantTurnItem[],
  plan: Chapters,
): { current: number; total: number } | undefined {
  const isByPlan = items.some(
    (item) =>
      item.kind === 'tool' &&
      (item.toolName === 'manage_chapter_plans' || plannedChapterOf(item, plan) !== undefined),
  )
  const total = plan.chapters.length
  const written = plan.chapters.filter(({ status }) => status === 'written').length
  return isByPlan && written < total ? { current: written + 1, total } : undefined
}

/** Models name chapters as the author does, and tell those of one title by their numbers. */
function plannedChapterOf(item: ToolItem, { chapters }: Chapters): string | undefined {
  if (!PROSE_WRITERS.includes(item.toolName)) return undefined
  const { kind, title, number } = documentOf(item)
  if (kind !== 'chapter') return undefined
  const named = chapters.filter((chapter) => chapter.title === title)
  const meant =
    named.find(({ orderIndex }) => orderIndex === number) ??
    named.find(({ status }) => status === 'pending') ??
    named[0]
  return meant?.chapterId
}
