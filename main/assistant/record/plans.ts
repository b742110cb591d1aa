import { z } from 'zod'
import { presentChapterId } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'

const texts = z.array(z.string()).default([])
const words = z.string().default('')

const chapterPlan = z.object({
  chapterId: z.string(),
  goal: words,
  beats: texts,
  coreConflict: words,
  emotionalShift: words,
  forbiddenReveals: texts,
  risks: texts,
  requiredAssetIds: texts,
  advancesPlotlineIds: texts,
  status: z.enum(['pending', 'written']).catch('pending'),
})

const planSet = z.object({
  batchId: z.string().default(''),
  masterArc: z
    .object({
      terminalGoal: words,
      escalation: words,
      setupPayoffs: z.array(z.object({ setup: z.string(), payoff: z.string() })).default([]),
      plotlineIds: texts,
    })
    .nullable()
    .default(null),
  selectedDirection: words,
  chapters: z.array(chapterPlan).min(1),
})

/** The plan that the author has approved for a conversation. It ends with the conversation, or when it is cleared. */
export type ActivePlanSet = z.infer<typeof planSet>
export type ChapterPlan = z.infer<typeof chapterPlan>

export function getActivePlanSet(connection: Connection, sessionId: string): ActivePlanSet | null {
  const stored = connection
    .prepare(
      'SELECT active_plan_json FROM ai_assistant_sessions WHERE id = ? AND json_valid(active_plan_json)',
    )
    .pluck()
    .get(sessionId) as string | undefined
  const plan = stored ? parsePlanSet(JSON.parse(stored)) : null
  for (const chapter of plan?.chapters ?? [])
    chapter.chapterId = presentChapterId(connection, chapter.chapterId)
  return plan
}

/** Null for what was never a plan. */
export const parsePlanSet = (value: unknown): ActivePlanSet | null => planSet.safeParse(value).data ?? null

export function setActivePlanSet(connection: Connection, sessionId: string, plan: ActivePlanSet): void {
  store(connection, sessionId, JSON.stringify(plan))
}

export function clearActivePlanSet(connection: Connection, sessionId: string): void {
  store(connection, sessionId, null)
}

const store = (connection: Connection, sessionId: string, plan: string | null) =>
  connection
    .prepare('UPDATE ai_assistant_sessions SET active_plan_json = ? WHERE id = ?')
    .run(plan, sessionId)

interface MarkedPlan {
  sessionId: string
  plan: ActivePlanSet
}

/**
 * Notes how far a chapter is in the plan of a conversation and, when that is a helper's, of whoever has sent it out: it has
 * only a copy. Answers the plans that say something new by it. With a `batchId` only that plan is meant.
 */
export function markPlannedChapter(
  connection: Connection,
  sessionId: string,
  chapterId: string,
  status: ChapterPlan['status'],
  batchId?: string,
): MarkedPlan[] {
  const sessions = connection
    .prepare(
      `WITH RECURSIVE above(id) AS (
         SELECT ?
         UNION SELECT s.parent_session_id FROM ai_assistant_sessions s JOIN above ON s.id = above.id
           WHERE s.parent_session_id IS NOT NULL
       )
       SELECT id FROM above`,
    )
    .pluck()
    .all(sessionId) as string[]
  return sessions.flatMap((id) => {
    const plan = getActivePlanSet(connection, id)
    const planned = plan?.chapters.find((chapter) => chapter.chapterId === chapterId)
    if (!plan || !planned || planned.status === status || (batchId && plan.batchId !== batchId)) return []
    planned.status = status
    setActivePlanSet(connection, id, plan)
    return { sessionId: id, plan }
  })
}
