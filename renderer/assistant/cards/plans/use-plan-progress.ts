import type { WritingPlan } from '../../../../shared/assistant/index.ts'
import { useActivePlan } from '../../plan/use-active-plan.ts'

/** A plan that a call has made, with what has been written of it since, as long as the conversation still goes by it. */
export function usePlanProgress(sessionId: string, plan: WritingPlan | null | undefined) {
  const { projection: active } = useActivePlan(plan ? sessionId : null)
  const written = new Set(
    active?.chapters.filter(({ status }) => status === 'written').map(({ chapterId }) => chapterId),
  )
  return (
    plan && {
      ...plan,
      chapters: plan.chapters.map((chapter) =>
        written.has(chapter.chapterId) ? { ...chapter, status: 'written' as const } : chapter,
      ),
    }
  )
}
