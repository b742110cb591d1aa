import type { WritingPlan } from '../../../../shared/assistant/index.ts'
import { type ChangeSignal, quillVane, useRead } from '../../../shell/index.ts'

const PLAN_CHANGES: readonly ChangeSignal[] = [(listener) => quillVane.onActivePlanChanged(listener)]

/** A plan that a call has made, with what has been written of it since, as long as the conversation still goes by it. */
export function usePlanProgress(sessionId: string, plan: WritingPlan | null | undefined) {
  const { value: active } = useRead(
    `active-plan:${sessionId}`,
    () => quillVane.getActivePlan({ sessionId }),
    { isEnabled: Boolean(plan), refetchOn: PLAN_CHANGES },
  )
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
