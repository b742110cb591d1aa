import { AssistantExecutionRevokedError } from '../assistant/calls/index.ts'
import { findRun, getActivePlanSet, requireSession } from '../assistant/record/index.ts'
import type { Connection } from '../runtime/index.ts'
import { proseAuthorizationHash } from '../tools/index.ts'
import { findByRun, isAtWork, type Subagent } from './store.ts'

/**
 * What a helper was sent out for. Asked before each of its requests and calls, and inside each of its writes, so it loses
 * its right to write with the plan that gave it, whatever still is under way.
 */
export interface Grant {
  version: 1
  /** `local`, or one of the registered kinds. */
  profile: string
  scopeType: 'global' | 'project'
  projectId: string | null
  /** Of the plans in both conversations, without how far they have come; null for whoever only reads. */
  parentPlanRevision: string | null
  childPlanRevision: string | null
}

export function createGrant(
  connection: Connection,
  {
    parentSessionId,
    childSessionId,
    profile = 'local',
    writes,
  }: { parentSessionId: string; childSessionId: string; profile?: string; writes: boolean },
): Grant {
  const { scopeType, projectId } = requireSession(connection, childSessionId)
  return {
    version: 1,
    profile,
    scopeType,
    projectId,
    parentPlanRevision: writes ? planRevisionOf(connection, parentSessionId) : null,
    childPlanRevision: writes ? planRevisionOf(connection, childSessionId) : null,
  }
}

function planRevisionOf(connection: Connection, sessionId: string): string | null {
  const plan = getActivePlanSet(connection, sessionId)
  return plan && proseAuthorizationHash(plan)
}

/** Throws when this run is a helper's and may not act any longer. */
export function assertDelegationAuthorization(connection: Connection, runId: string): void {
  const known = connection
    .prepare('SELECT 1 FROM ai_assistant_subagent_activations WHERE child_run_id = ?')
    .get(runId)
  if (!known) return
  const helper = findByRun(connection, runId)
  if (!helper || !isAtWork(helper) || helper.wasCancelledByParent)
    refuse('The delegated activation has ended.')
  const parent = findRun(connection, helper.parentRunId)
  if (!parent || !['running', 'waiting_user', 'completed'].includes(parent.status))
    refuse('The parent that dispatched this activation has stopped.')
  assertGrantHolds(connection, helper)
}

export function assertGrantHolds(
  connection: Connection,
  { grant, parentSessionId, childSessionId }: Subagent,
): void {
  if (!grant) refuse('This delegation needs a new spawn.')
  const isRevoked = connection
    .prepare('SELECT 1 FROM ai_assistant_sessions WHERE id IN (?, ?) AND revoked_at IS NOT NULL')
    .get(parentSessionId, childSessionId)
  const hasOtherPlan =
    grant.parentPlanRevision !== null &&
    (planRevisionOf(connection, parentSessionId) !== grant.parentPlanRevision ||
      planRevisionOf(connection, childSessionId) !== grant.childPlanRevision)
  if (isRevoked || hasOtherPlan)
    refuse(
      'The delegated scope or plan revision changed, or authorization was revoked. Create a new delegation.',
    )
}

function refuse(message: string): never {
  throw new AssistantExecutionRevokedError(message)
}
