import type { RunRole } from '../../shared/assistant/index.ts'
import {
  DocumentError,
  readRunBudgetSnapshot,
  resolveRunBudgetLineage,
  TASK_TREE_RESOURCE_LIMITS,
} from '../assistant/calls/index.ts'
import type { ToolScope } from '../assistant/index.ts'
import {
  type ActivePlanSet,
  createAiAssistantSession,
  getActivePlanSet,
  getAgentSettings,
  NOT_STORABLE,
  novelOfSession,
  readRunTurnContext,
  recordPorts,
  requireRun,
  setActivePlanSet,
  submitAuthoredTurn,
  type ToolInstance,
} from '../assistant/record/index.ts'
import { FOLLOWUP_COPY } from '../prompts/index.ts'
import { type Connection, type Env, systemEnv } from '../runtime/index.ts'
import { findPlannedChapter } from '../tools/index.ts'
import { assertGrantHolds, createGrant } from './grant.ts'
import { helperKind } from './kinds.ts'
import { assertMayHear } from './mailbox.ts'
import {
  beginActivation,
  findSubagent,
  insertSubagent,
  isAtWork,
  listAtWorkFor,
  listSentOut,
} from './store.ts'

/** At work for one run. */
export const MAX_CONCURRENT_SUBAGENTS = 4

export const SUBAGENT_FOLLOWUP_KINDS = ['finish', 'correct', 'extend'] as const
export type FollowupKind = (typeof SUBAGENT_FOLLOWUP_KINDS)[number]

export interface Brief {
  instructions: string
  label?: string
  /** One of the registered kinds. */
  profile?: string
  /** Which it may write, if the author has approved a plan for it. */
  chapterId?: string
}

/** Where a helper is at work, and in which run. */
export interface SentOut {
  subagentId: string
  activation: number
  childSessionId: string
  childRunId: string
}

/** Of the plan that the author has approved what one helper needs; null where it may not write. */
export function scopedPlanSet(
  connection: Connection,
  scope: ToolScope,
  chapterId: string | undefined,
): ActivePlanSet | null {
  const plan = getActivePlanSet(connection, scope.sessionId)
  const chapters = plan?.chapters.filter((chapter) => chapter.chapterId === chapterId) ?? []
  const projectId = novelOfSession(connection, scope)
  if (!plan || !chapterId || chapters.length === 0 || projectId === null) return null
  return findPlannedChapter(connection, projectId, chapterId) ? { ...plan, chapters } : null
}

/**
 * Makes a helper with its conversation and its first run, in the write of the call that wants it: after a crash there is
 * either all of it or nothing. It has the model and the choices of whoever sends it out, and none of the messages.
 */
export function sendOut(
  connection: Connection,
  scope: ToolScope,
  call: ToolInstance,
  { instructions, label, profile, chapterId }: Brief,
  env: Env = systemEnv,
): SentOut {
  const parent = requireRun(connection, call.runId)
  const { sessionId: parentSessionId, id: parentRunId } = parent
  assertPlaceFor(connection, parentRunId)
  const kind = helperKind(profile)
  const plan = kind ? null : scopedPlanSet(connection, scope, chapterId)
  if (plan) {
    assertAuthorAgrees(connection, call)
    assertNobodyWrites(connection, parentSessionId, plan)
  }
  const role: RunRole = kind?.role ?? (plan ? 'chapter_helper' : 'reading_helper')
  const projectId = novelOfSession(connection, scope)
  const { id: childSessionId } = createAiAssistantSession(
    connection,
    projectId === null ? { scopeType: 'global' } : { scopeType: 'project', projectId },
    undefined,
    {
      title: label && labelToStore(connection, parentRunId, label),
      parentSessionId,
      approvalMode: getAgentSettings(connection, parentSessionId).approvalMode,
    },
    env,
  )
  if (plan) setActivePlanSet(connection, childSessionId, plan)
  const { runId: childRunId } = beginRun(
    connection,
    { parentRunId, childSessionId, role, content: instructions },
    env,
  )
  const id = env.uuid()
  insertSubagent(
    connection,
    {
      id,
      parentSessionId,
      parentRunId,
      parentToolCallId: call.providerCallId,
      childSessionId,
      childRunId,
      label: (label && labelToStore(connection, parentRunId, label)) || null,
      instructions,
      grant: createGrant(connection, { parentSessionId, childSessionId, profile, writes: plan !== null }),
    },
    env.now(),
  )
  kind?.begin?.(connection, { childSessionId, parentRunId })
  return { subagentId: id, activation: 1, childSessionId, childRunId }
}

/** Sends a helper that has ended back to its task. It knows all that it has done. */
export function sendBack(
  connection: Connection,
  call: ToolInstance,
  { subagentId, kind, content }: { subagentId: string; kind: FollowupKind; content?: string },
): SentOut {
  const helper = findSubagent(connection, subagentId)
  if (!helper || isAtWork(helper))
    throw new DocumentError(
      'HELPER_AT_WORK',
      'This helper is still at work. Write to it with kind "message".',
    )
  const { status, childSessionId, childRunId: lastRunId } = helper
  if (status !== 'completed' && status !== 'interrupted' && !helper.wasCancelledByParent)
    throw new DocumentError(
      'HELPER_NOT_CONTINUABLE',
      'Its author has stopped this helper, or it has failed. Send out another one if the task is still wanted.',
    )
  const isSpent = () =>
    readRunBudgetSnapshot(connection, resolveRunBudgetLineage(connection, lastRunId).delegationRunIds)
      .wrapupClaimed
  if (helper.activation >= TASK_TREE_RESOURCE_LIMITS.maxActivations || isSpent())
    throw new DocumentError(
      'HELPER_SPENT',
      'This helper has used up its budget. Send out another one for the rest.',
    )
  if (content) assertMayHear(connection, helper, content)
  assertPlaceFor(connection, call.runId)
  assertGrantHolds(connection, helper)
  const plan = getActivePlanSet(connection, childSessionId)
  // One that was sent out while nobody was asked is on no card that the author has approved.
  if (plan && isAsked(connection, helper.parentSessionId) && !isAsked(connection, childSessionId))
    throw new DocumentError(
      'APPROVAL_REQUIRED',
      'The author decides on helpers that write by now, and has not seen this one. Send out another one for the rest.',
    )
  assertNobodyWrites(connection, helper.parentSessionId, plan)
  const { role } = requireRun(connection, lastRunId)
  const instruction = FOLLOWUP_COPY[kind]
  const { runId: childRunId } = beginRun(connection, {
    parentRunId: call.runId,
    childSessionId,
    role,
    content: content ? `${instruction}\n\n${content}` : instruction,
  })
  const next = { childRunId, parentRunId: call.runId, followupKind: kind }
  const activation = beginActivation(connection, helper, next)
  return { subagentId, activation, childSessionId, childRunId }
}

function beginRun(
  connection: Connection,
  {
    parentRunId,
    childSessionId,
    role,
    content,
  }: { parentRunId: string; childSessionId: string; role: RunRole; content: string },
  env: Env = systemEnv,
): { runId: string } {
  if (recordPorts.whatMayBeStored(connection, { runId: parentRunId, kind: 'mail' }, content) === null)
    throw new DocumentError(NOT_STORABLE.code, NOT_STORABLE.message)
  const { providerId, modelId, apiMode } = requireRun(connection, parentRunId)
  const { commandInvocation: _, ...context } = readRunTurnContext(connection, parentRunId)!
  return submitAuthoredTurn(
    connection,
    {
      sessionId: childSessionId,
      userMessageId: env.uuid(),
      role,
      content,
      origin: 'agent_delegation',
      turnContext: { ...context, references: [] },
      providerId,
      modelId,
      apiMode,
    },
    env,
  )
}

const labelToStore = (connection: Connection, runId: string, label: string): string =>
  recordPorts.whatMayBeStored(connection, { runId, kind: 'title' }, label) ?? ''

function assertPlaceFor(connection: Connection, parentRunId: string): void {
  if (listAtWorkFor(connection, parentRunId).length >= MAX_CONCURRENT_SUBAGENTS)
    throw new DocumentError(
      'HELPER_LIMIT',
      `${MAX_CONCURRENT_SUBAGENTS} helpers are at work. Wait for one of them with wait_for_subagents first.`,
    )
}

/** Whether the author decides on changes in a conversation; in that of a helper, whether they did when it was sent out. */
const isAsked = (connection: Connection, sessionId: string): boolean =>
  getAgentSettings(connection, sessionId).approvalMode === 'manual'

/** Where the author decides, a plan that they have approved after this call was judged has not been on its card. */
function assertAuthorAgrees(connection: Connection, { sessionId, interaction }: ToolInstance): void {
  if (!isAsked(connection, sessionId) || interaction?.approved === true) return
  throw new DocumentError(
    'APPROVAL_REQUIRED',
    'The author decides on a helper that writes, and has not seen this one: the plan is newer. Send it out again.',
  )
}

/** Two of them would write over each other. */
function assertNobodyWrites(
  connection: Connection,
  parentSessionId: string,
  plan: ActivePlanSet | null,
): void {
  const wanted = new Set(plan?.chapters.map(({ chapterId }) => chapterId))
  const isWritten = listSentOut(connection, parentSessionId).some(
    (helper) =>
      isAtWork(helper) &&
      getActivePlanSet(connection, helper.childSessionId)?.chapters.some(({ chapterId }) =>
        wanted.has(chapterId),
      ),
  )
  if (isWritten)
    throw new DocumentError(
      'HELPER_AT_WORK',
      'A helper is writing this chapter already. Wait for it, or write to it.',
    )
}
