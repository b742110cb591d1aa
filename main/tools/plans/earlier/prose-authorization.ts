import { z } from 'zod'
import { DocumentError, documentFailure } from '../../../assistant/calls/index.ts'
import { getActivePlanSet, readToolInstance, type ToolInstance } from '../../../assistant/record/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import type { ProposedChange, ToolExecutionContext } from '../../catalogue/tool.ts'
import { proseAuthorizationHash } from '../revision.ts'
import { type ChapterTarget, resolveProjectChapterId } from './chapter-target.ts'

/**
 * Whoever has approved a plan has approved that its chapters are written. Such a write asks nobody; the plan that has allowed
 * it stands with the call, and has to be the same when the text lands.
 */
const authorization = z.object({ chapterId: z.string(), batchId: z.string(), planHash: z.string() })
export type PlanProseAuthorization = z.infer<typeof authorization>

type AuthorizedChange = ProposedChange & { prosePlan?: PlanProseAuthorization }

/** Null for a chapter that the plan doesn't hold: then the author decides. */
export function buildPlanProseAuthorization(
  connection: Connection,
  { sessionId, projectId, target }: { sessionId: string; projectId: string; target: ChapterTarget },
): PlanProseAuthorization | null {
  const plan = getActivePlanSet(connection, sessionId)
  // One that nobody can tell from the next allows nothing.
  if (!plan?.batchId) return null
  try {
    const chapterId = resolveProjectChapterId(connection, projectId, target)
    const isPlanned = plan.chapters.some((chapter) => chapter.chapterId === chapterId)
    return isPlanned ? { chapterId, batchId: plan.batchId, planHash: proseAuthorizationHash(plan) } : null
  } catch (error) {
    if (documentFailure(error)) return null
    throw error
  }
}

/** What the author decides on, unless their plan has done so. What has to be asked in any case stays a question. */
export const authorizedByPlan = (
  change: ProposedChange,
  prosePlan: PlanProseAuthorization | null,
): AuthorizedChange =>
  prosePlan && change.asks !== 'always' ? { ...change, asks: 'never', prosePlan } : change

export function parseFrozenAuthorization({ server }: ToolInstance): PlanProseAuthorization | null {
  const verdict = z.object({ target: z.object({ prosePlan: authorization }) }).safeParse(server.approval)
  return verdict.data?.target.prosePlan ?? null
}

/** Inside the write of a chapter, before anything of it. A write that its author has approved by itself passes. */
export function assertFrozenProsePlanAuthorization(
  connection: Connection,
  { id, sessionId }: Pick<ToolInstance, 'id' | 'sessionId'>,
  chapterId: string,
): void {
  const call = readToolInstance(connection, id)
  const frozen = call && parseFrozenAuthorization(call)
  if (!frozen) return
  const plan = getActivePlanSet(connection, sessionId)
  const isSame =
    plan?.batchId === frozen.batchId &&
    proseAuthorizationHash(plan) === frozen.planHash &&
    frozen.chapterId === chapterId
  if (!isSame)
    throw new DocumentError(
      'plan_changed',
      '已确认的写作计划在正文落笔前发生变化，本次写入未执行。请重新确认计划或逐笔批准。',
      { modelView: { retry: 'list_chapter_plans' } },
    )
}

/** Lets a tool's writes land only as long as the plan that has allowed them stands. */
export const whilePlanStands = (context: ToolExecutionContext, chapterId: string): ToolExecutionContext => ({
  ...context,
  write: (task, resultOf) =>
    context.write((connection) => {
      assertFrozenProsePlanAuthorization(connection, context.call, chapterId)
      return task(connection)
    }, resultOf),
})
