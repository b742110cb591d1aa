import { type Connection, registerAccountCache, statement } from '../../runtime/index.ts'
import {
  type AppendRunEvent,
  findDelegation,
  findRun,
  listHelperRuns,
  listWaits,
  requireRun,
} from '../record/index.ts'
import { AssistantExecutionRevokedError, assertRunExecutionAllowed } from './permission.ts'

/**
 * How much a run may do before it has to come to an end. Whatever is granted stands in the run's journal, so a restart or
 * another turn begins nothing anew.
 */
interface ExecutionLimits {
  /** Requests to the model. */
  maxIterations: number
  maxToolCalls: number
  /** In one answer; the model hears that further ones didn't run. */
  maxToolCallsPerIteration: number
}

const AUTHORS_LIMITS: ExecutionLimits = {
  maxIterations: 60,
  maxToolCalls: 200,
  maxToolCallsPerIteration: 16,
}
const HELPERS_LIMITS: ExecutionLimits = { ...AUTHORS_LIMITS, maxIterations: 30, maxToolCalls: 100 }

/** A run and all that it sends out share these. */
export const TASK_TREE_RESOURCE_LIMITS = {
  /** Without the time in which the author was asked. */
  maxElapsedMs: 4 * 60 * 60_000,
  rootTokens: 25_000_000,
  /** Of one delegation, however often it is taken up again. */
  delegationTokens: 5_000_000,
  maxActivations: 4,
}

/** The run has one answer left, without tools. */
export class RunBudgetExhaustedError extends Error {
  override name = 'RunBudgetExhaustedError'
  readonly code = 'run_budget_exhausted'
  constructor() {
    super('This run has spent its budget.')
  }
}

type BudgetClaim = { kind: 'request' | 'wrapup' } | { kind: 'tool'; toolCallId: string }

/** Grants a request or a call, and notes it. The last answer is granted once, whatever else is spent. */
export function claimRunBudget(
  connection: Connection,
  append: AppendRunEvent,
  runId: string,
  claim: BudgetClaim,
): boolean {
  assertRunExecutionAllowed(connection, runId)
  const lineage = resolveRunBudgetLineage(connection, runId)
  assertBudgetRootAvailable(connection, lineage)
  const limits = recordedLimits(connection, append, runId)
  const spent = readRunBudgetSnapshot(connection, lineage.delegationRunIds)
  if (spent.wrapupClaimed) return false
  if (claim.kind !== 'wrapup' && isExhausted(readRunResourceBudget(connection, runId))) return false
  if (claim.kind === 'request' && spent.requests >= limits.maxIterations) return false
  if (claim.kind === 'tool' && spent.tools >= limits.maxToolCalls) return false
  append({
    runId,
    eventType: 'run_budget_claim',
    payload: { ...claim, requestOrdinal: spent.requests },
  })
  statement(connection, `UPDATE ai_assistant_runs SET ${GRANTED[claim.kind]} WHERE id = ?`).run(runId)
  return true
}

/** Fixed with the first claim: another version of the program changes nothing for a run that is under way. */
function recordedLimits(connection: Connection, append: AppendRunEvent, runId: string): ExecutionLimits {
  const json = connection
    .prepare(
      `SELECT payload_json FROM ai_assistant_run_events
       WHERE run_id = ? AND event_type = 'run_budget_policy' ORDER BY sequence LIMIT 1`,
    )
    .pluck()
    .get(runId) as string | undefined
  if (json) return JSON.parse(json) as ExecutionLimits
  const limits = requireRun(connection, runId).role === 'author' ? AUTHORS_LIMITS : HELPERS_LIMITS
  append({
    runId,
    eventType: 'run_budget_policy',
    payload: { ...limits, initialRequests: 0, initialTools: 0 },
  })
  return limits
}

interface RunBudgetSnapshot {
  requests: number
  tools: number
  wrapupClaimed: boolean
}

/** Each run keeps the sum of what it was granted. */
export function readRunBudgetSnapshot(connection: Connection, runIds: readonly string[]): RunBudgetSnapshot {
  const row = statement(
    connection,
    `SELECT coalesce(sum(granted_requests), 0) AS requests, coalesce(sum(granted_tools), 0) AS tools,
       coalesce(max(granted_wrapup), 0) AS wrapup
     FROM ai_assistant_runs WHERE id IN (SELECT value FROM json_each(?))`,
  ).get(JSON.stringify(runIds)) as { requests: number; tools: number; wrapup: number }
  return { requests: row.requests, tools: row.tools, wrapupClaimed: row.wrapup === 1 }
}

const GRANTED = {
  request: 'granted_requests = granted_requests + 1',
  tool: 'granted_tools = granted_tools + 1',
  wrapup: 'granted_wrapup = 1',
} as const satisfies Record<BudgetClaim['kind'], string>

interface BudgetLineage {
  rootRunId: string
  /** Which has sent this one out, or back to its task last: its time counts, and its end. Of a root run itself. */
  senderRunId: string
  /** Every activation of the same delegation; of a root run itself. */
  delegationRunIds: string[]
  treeRunIds: string[]
}

export function resolveRunBudgetLineage(connection: Connection, runId: string): BudgetLineage {
  const own = findDelegation(connection, runId)
  const rootRunId = own?.rootRunId ?? runId
  const children = listHelperRuns(connection, rootRunId)
  return {
    rootRunId,
    senderRunId: own?.senderRunId ?? runId,
    delegationRunIds: own
      ? children.filter(({ subagentId }) => subagentId === own.subagentId).map((child) => child.runId)
      : [runId],
    treeRunIds: [rootRunId, ...children.map((child) => child.runId)],
  }
}

/** A run that has finished keeps what it sent out alive; one that was stopped or failed does not. */
export function assertBudgetRootAvailable(connection: Connection, { senderRunId }: BudgetLineage): void {
  const root = connection
    .prepare(
      `SELECT 1 FROM ai_assistant_runs r JOIN ai_assistant_sessions s ON s.id = r.session_id
       WHERE r.id = ? AND s.revoked_at IS NULL AND r.status IN ('running', 'waiting_user', 'completed')`,
    )
    .get(senderRunId)
  if (!root) throw new AssistantExecutionRevokedError('主任务已停止或授权已撤销，子任务不能继续执行。')
}

interface RunResourceBudget {
  elapsedMs: number
  maxElapsedMs: number
  rootTokens: number
  maxRootTokens: number
  delegationTokens: number
  maxDelegationTokens: number
}

export function readRunResourceBudget(
  connection: Connection,
  runId: string,
  now: number = Date.now(),
): RunResourceBudget {
  const lineage = resolveRunBudgetLineage(connection, runId)
  const { rootRunId, delegationRunIds, treeRunIds } = lineage
  const { maxElapsedMs, rootTokens, delegationTokens } = TASK_TREE_RESOURCE_LIMITS
  const sender = findRun(connection, lineage.senderRunId)
  return {
    elapsedMs: sender
      ? Math.max(0, now - sender.startedAt - pausedMs(connection, lineage, sender.startedAt, now))
      : 0,
    maxElapsedMs,
    rootTokens: usage(connection, treeRunIds),
    maxRootTokens: rootTokens,
    delegationTokens: usage(connection, delegationRunIds),
    maxDelegationTokens: rootRunId === runId ? rootTokens : delegationTokens,
  }
}

const isExhausted = (budget: RunResourceBudget): boolean =>
  budget.elapsedMs >= budget.maxElapsedMs ||
  budget.rootTokens >= budget.maxRootTokens ||
  budget.delegationTokens >= budget.maxDelegationTokens

/** When the run's tools have to end, in epoch milliseconds. */
export function readRunExecutionDeadline(
  connection: Connection,
  runId: string,
  now: number = Date.now(),
): number {
  const lineage = resolveRunBudgetLineage(connection, runId)
  const { startedAt } = requireRun(connection, lineage.senderRunId)
  return startedAt + TASK_TREE_RESOURCE_LIMITS.maxElapsedMs + pausedMs(connection, lineage, startedAt, now)
}

/** Since then, how long nobody could go on. */
const pausedMs = (
  connection: Connection,
  { senderRunId, delegationRunIds }: BudgetLineage,
  since: number,
  now: number,
): number =>
  waitedMs(connection, senderRunId, now) +
  unansweredMs(connection, delegationRunIds, { since, now }) +
  sleptMs(senderRunId, now)

/** Clocks that drift apart by less have only been set right. */
const SLEPT_MS = 5000

/** How far the clock was ahead of the one that stands still while the machine sleeps, when a run was first asked for. */
const clocksApart = new Map<string, number>()
registerAccountCache(() => clocksApart.clear())

/** How long the machine has slept since. A run that waited meanwhile has that time twice, which harms nobody. */
export function sleptMs(runId: string, now: number): number {
  const apart = now - performance.now()
  const first = clocksApart.get(runId) ?? apart
  clocksApart.set(runId, first)
  return apart - first < SLEPT_MS ? 0 : apart - first
}

/** Each run keeps the sum of its requests. */
const usage = (connection: Connection, runIds: readonly string[]): number =>
  connection
    .prepare(
      `SELECT coalesce(sum(coalesce(input_tokens, 0) + coalesce(output_tokens, 0)), 0) FROM ai_assistant_runs
       WHERE id IN (SELECT value FROM json_each(?))`,
    )
    .pluck()
    .get(JSON.stringify(runIds)) as number

/** How long a run had questions or approvals open. */
function waitedMs(connection: Connection, runId: string, now: number): number {
  const events = connection
    .prepare(
      `SELECT created_at AS at, event_type IN ('approval_requested', 'ask_requested') AS asks
       FROM ai_assistant_run_events
       WHERE run_id = ? AND event_type IN
         ('approval_requested', 'ask_requested', 'approval_responded', 'ask_answered')
       -- The sign keeps SQLite from reading all events of the run only because they lie in this order.
       ORDER BY +sequence`,
    )
    .all(runId) as { at: number; asks: 0 | 1 }[]
  let open = 0
  let since = 0
  let waited = 0
  for (const { at, asks } of events) {
    if (asks && open === 0) since = at
    open = Math.max(0, open + (asks ? 1 : -1))
    if (!asks && open === 0) waited += at - since
  }
  return open ? waited + now - since : waited
}

/** How long a helper waited for answers while nobody was at work in the conversation that has sent it out. */
const unansweredMs = (
  connection: Connection,
  childRunIds: readonly string[],
  span: { since: number; now: number },
): number =>
  listWaits(connection, childRunIds, span).reduce(
    (sum, { sessionId, asked, answered }) =>
      sum + answered - asked - liveMsBetween(connection, sessionId, asked, answered),
    0,
  )

/** How long a run of this conversation was at work in that time, without what its author was asked. */
export function liveMsBetween(connection: Connection, sessionId: string, from: number, to: number): number {
  const runs = connection
    .prepare(
      `SELECT id, max(started_at, @from) AS began, min(coalesce(finished_at, @to), @to) AS ended
       FROM ai_assistant_runs WHERE session_id = @sessionId AND started_at < @to AND coalesce(finished_at, @to) > @from`,
    )
    .all({ sessionId, from, to }) as { id: string; began: number; ended: number }[]
  return runs.reduce(
    (sum, { id, began, ended }) => sum + Math.max(0, ended - began - waitedMs(connection, id, ended)),
    0,
  )
}
