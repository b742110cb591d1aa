/*
 * Turns a proposed plan change into something the author can approve, and stores it later if
 * nothing has moved meanwhile. preparePlan checks that the model knows the current plan, composes
 * the next one and pins it with a revision of the old plan and a named view of both. storePlan
 * compares revision and names again on its own connection before it sets or clears the plan. A
 * refusal for a stale plan during preparation carries the plan as it is now, so that the model can
 * retry.
 */
import type { PlanChange } from '../../../shared/assistant/index.ts'
import {
  digestOf,
  DocumentError,
  enqueueToolObservation,
  frozenToolIntent,
  resolveAgentProjectId,
  resolveHandle,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import {
  type ActivePlanSet,
  clearActivePlanSet,
  getActivePlanSet,
  setActivePlanSet,
  type ToolInstance,
} from '../../assistant/record/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { hasReadSceneState } from '../scene/read-scene-state.ts'
import { composePlan, withProgressOf } from './compose.ts'
import type { PlanInput } from './input.ts'
import { chapterPlanView, observePlan } from './model-view.ts'
import { nameWritingPlan } from './names.ts'
import { keepsOrder, planRevision, proseAuthorizationHash } from './revision.ts'

/** What the author decides on, and what is stored. */
export interface PreparedPlan {
  /** Of the plan as it was. */
  expectedRevision: string
  next: ActivePlanSet | null
  change: PlanChange
}

/** Whatever can't be planned is refused here, before the author is asked. */
export const preparePlan = (scope: ToolScope, input: PlanInput, call: ToolInstance): Promise<PreparedPlan> =>
  frozenToolIntent(scope.database, call, input, async () => {
    const { database, sessionId } = scope
    const isKnown = database.read((connection) => knowsPlan(connection, scope))
    if (!isKnown) await refuseAsChanged(scope, 'The plan changed. Review the latest plan and retry.')
    // Revision, plan and names come from one read and describe the same state. Later changes show
    // up in assertAsPrepared.
    return database.read((connection): PreparedPlan => {
      const projectId = resolveAgentProjectId(connection, scope)
      const active = getActivePlanSet(connection, sessionId)
      const next = composePlan(connection, { projectId, scope }, input, active)
      // Scene state is demanded when the chapters or their order differ from the active plan. A
      // patch of beats keeps the order and passes without it.
      const first = next?.chapters[0]
      if (first && !keepsOrder(active, next) && !hasReadSceneState(connection, call.runId, first.chapterId))
        throw new DocumentError(
          'SCENE_STATE_REQUIRED',
          'Fetch scene state for the first planned chapter this turn.',
        )
      const named = (plan: ActivePlanSet | null) => plan && nameWritingPlan(connection, projectId, plan)
      const change = { action: input.action, before: named(active), after: named(next) }
      return { expectedRevision: planRevision(sessionId, active), next, change }
    })
  })

/** Refuses when the plan, or anything that it names, is another one now. */
export function assertAsPrepared(
  connection: Connection,
  scope: ToolScope,
  { expectedRevision, next, change }: PreparedPlan,
): void {
  const projectId = resolveAgentProjectId(connection, scope)
  if (planRevision(scope.sessionId, getActivePlanSet(connection, scope.sessionId)) !== expectedRevision)
    throw new DocumentError(
      'CONFLICT',
      'The approved plan changed. Read the plan and submit the intended changes again.',
    )
  // next is the same value as in preparation, so another digest means that what its ids resolve to
  // has changed in the database. The revision above is taken from the stored plan and can't show
  // that.
  if (next && digestOf(nameWritingPlan(connection, projectId, next)) !== digestOf(change.after))
    throw new DocumentError('CONFLICT', 'A chapter changed. List chapters again.')
}

/** Stores what was approved, unless the plan or anything that it names is another one now. */
export function storePlan(
  connection: Connection,
  scope: ToolScope,
  prepared: PreparedPlan,
): { plan: ActivePlanSet | null; changed: boolean } {
  const { sessionId } = scope
  const { next } = prepared
  const active = getActivePlanSet(connection, sessionId)
  // Equal content returns before the revision is compared, so storing the same plan twice reports
  // changed: false instead of a conflict. Clearing where there is no plan ends here too, as null
  // equals null.
  if (contentOf(active) === contentOf(next)) return { plan: active, changed: false }
  assertAsPrepared(connection, scope, prepared)
  if (!next) {
    clearActivePlanSet(connection, sessionId)
    return { plan: null, changed: true }
  }
  // If the order is kept, statuses and batchId come from the plan active now, not from the one
  // seen in preparation.
  const plan = withProgressOf(active, next)
  setActivePlanSet(connection, sessionId, plan)
  return { plan, changed: true }
}

/** Shows the model the plan as it is now, so that it can propose its change anew. */
export async function refuseAsChanged(scope: ToolScope, message: string): Promise<never> {
  const modelView = await enqueueToolObservation(scope, (connection) => {
    const plan = getActivePlanSet(connection, scope.sessionId)
    const chapters = plan?.chapters.map((chapter) => chapterPlanView(connection, scope, chapter)) ?? []
    return { ref: observePlan(connection, scope, plan), chapters }
  })
  throw new DocumentError('CONFLICT', message, { modelView })
}

/** Where there is no plan, nothing has to be known of it. */
function knowsPlan(connection: Connection, scope: ToolScope): boolean {
  const { sessionId } = scope
  const active = getActivePlanSet(connection, sessionId)
  if (!active) return true
  try {
    // Another version means that the model holds an older plan. A DocumentError while resolving
    // counts as not knowing it; other errors pass through.
    return resolveHandle(connection, scope, sessionId, 'plan').version === planRevision(sessionId, active)
  } catch (error) {
    if (error instanceof DocumentError) return false
    throw error
  }
}

/**
 * batchId is levelled out, because composePlan draws a new one and it must not make equal plans
 * look different.
 */
const contentOf = (plan: ActivePlanSet | null): string | null =>
  plan && proseAuthorizationHash({ ...plan, batchId: '' })
