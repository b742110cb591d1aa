/*
 * Fills an earlier writing plan with the titles and order of its chapters and hands it on as the
 * preview of a plan approval. Nothing is drawn until the chapters have been read, while a plan
 * without usable chapters is drawn from the unchanged item.
 */
import type { ReactNode } from 'react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { quillVane, useRead } from '../../../shell/index.ts'
import { toldPlan } from '../plans/index.ts'
import { recordsOf } from '../result.ts'

interface PlannedEarlierProps {
  item: ToolItem
  args: Record<string, unknown>
  draw: (item: ToolItem) => ReactNode
}

/** A writing plan that knew its chapters by their ids alone. */
export function PlannedEarlier({ item, args, draw }: PlannedEarlierProps) {
  // A plan for a single chapter was that chapter.
  const plan = toldPlan(recordsOf(args.chapters).length > 0 ? args : { ...args, chapters: [args] })
  const planned = plan.chapters.filter(({ chapterId, goal }) => chapterId || goal)
  // `planned`, `ids` and `chapters` share their indexes. A chapter with a goal but no id therefore
  // keeps its place, with null as what was read for it.
  const ids = planned.map(({ chapterId }) => chapterId)
  const { value: chapters } = useRead(`earlier-plan:${ids.join()}`, () =>
    Promise.all(ids.map(async (id) => (id ? await quillVane.getChapter({ id }) : null))),
  )
  if (!ids.length) return draw(item)
  if (!chapters) return null
  const after = {
    ...plan,
    chapters: planned.map((chapter, index) => ({
      ...chapter,
      title: chapters[index]?.title ?? null,
      orderIndex: chapters[index]?.orderIndex ?? chapter.orderIndex,
    })),
  }
  const { id: interactionId, toolName, interaction } = item
  const answered = { kind: 'approval', interactionId, toolName, status: 'answered', approved: true } as const
  // An item that has no approval gets one already answered and approved, so that there is an
  // interaction to carry the preview.
  const asked = interaction?.kind === 'approval' ? interaction : answered
  const inputPreview = JSON.stringify({ target: { plan: { action: 'replace', before: null, after } } })
  return draw({ ...item, interaction: { ...asked, inputPreview } })
}
