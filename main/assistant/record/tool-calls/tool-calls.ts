import { isTerminalRunStatus, resolveToolEffectClass } from '../../../../shared/assistant/index.ts'
import { persistableToolArgsJson } from '../../../../shared/assistant/tool-input/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { type Connection, type Env, statement, systemEnv } from '../../../runtime/index.ts'
import { type AppendRunEvent } from '../journal.ts'
import { ensureAssistantMessage, insertPart, keepSpokenTexts, readRunIdentity } from '../messages.ts'
import { recordPorts } from '../ports.ts'
import { findRun } from '../runs/runs.ts'
import {
  classifyExecutionOutcome,
  isSettled,
  listOpenToolInstances,
  mergeServerFields,
  readToolInstance,
  readToolResult,
  recordToolInstance,
  resultToStore,
  settleToolInstance,
  type ToolInstance,
} from './tool-instances.ts'
import { toolResultPreview } from './tool-results.ts'

interface AnsweredCall {
  toolCallId: string
  toolName: string
  argsText: string
  /** Such a call never runs; this is what the model hears instead. */
  refusal?: unknown
}

/** Instead of a call that would store what must not be stored. */
export const NOT_STORABLE = {
  ok: false,
  code: 'NOT_STORABLE',
  message:
    'This call repeats passages that must not be stored, and it did not run. Say the same in words of your own.',
} as const

/** Whether what a call would have its author decide on may be stored; otherwise it is refused. */
export const mayPropose = (
  connection: Connection,
  { id, runId, toolName }: Pick<ToolInstance, 'id' | 'runId' | 'toolName'>,
  proposal: unknown,
): boolean =>
  recordPorts.whatMayBeStored(connection, { runId, id, toolName, kind: 'proposal' }, proposal) !== null

/**
 * Stores the calls of an answer, and before them what it said. Only a whole answer comes here: the calls of one that
 * broke off must never run, since the next attempt declares them again.
 */
export function storeAnsweredCalls(
  connection: Connection,
  append: AppendRunEvent,
  { runId, stepSequence, calls }: { runId: string; stepSequence: number; calls: readonly AnsweredCall[] },
): void {
  keepSpokenTexts(connection, runId)
  for (const { toolCallId, toolName, argsText, ...declared } of calls) {
    const id = crypto.randomUUID()
    const place = { runId, id, toolName, kind: 'args', phase: 'final' } as const
    const kept = recordPorts.whatMayBeStored(connection, place, persistableToolArgsJson(argsText))
    const args = kept ?? '{}'
    const refusal = declared.refusal ?? (kept === null ? NOT_STORABLE : undefined)
    const effectClass = resolveToolEffectClass(toolName, parsedRecord(args))
    const instance = { id, runId, stepSequence, providerCallId: toolCallId, toolName, args, effectClass }
    const instanceId = recordToolInstance(connection, instance)
    if (!instanceId) return
    const payload = { toolCallId, toolInstanceId: instanceId, args: toolResultPreview(parsedRecord(args)) }
    append({ runId, eventType: 'tool_call_input_complete', payload })
    if (refusal) settleUnstarted(connection, append, instanceId, refusal)
  }
}

/** The place of the run's next card. */
export const countStartedCalls = (connection: Connection, runId: string): number =>
  connection
    .prepare(
      "SELECT count(*) FROM ai_assistant_run_events WHERE run_id = ? AND event_type = 'tool_call_started'",
    )
    .pluck()
    .get(runId) as number

/** Ends the cards of calls whose answer broke off before it was whole. They have no instance and never ran. */
export function endBrokenCalls(connection: Connection, append: AppendRunEvent, runId: string): void {
  const events = statement(
    connection,
    `SELECT payload_json FROM ai_assistant_run_events
     WHERE run_id = ? AND event_type IN ('tool_call_started', 'tool_call_input_complete', 'tool_call_error')
     ORDER BY sequence`,
  )
  const broken = new Set<string>()
  for (const json of events.pluck().all(runId) as string[]) {
    const { toolCallId, toolName } = parsedRecord(json)
    if (toolName) broken.add(String(toolCallId))
    else broken.delete(String(toolCallId))
  }
  const message = 'The answer broke off before this call was complete.'
  for (const toolCallId of broken)
    append({ runId, eventType: 'tool_call_error', payload: { toolCallId, message } })
}

/** Calls that have saved something and can't tell any more: what they have kept of it is their result. */
export function tellSavedResults(connection: Connection, append: AppendRunEvent, runId: string): void {
  for (const { id, lifecycleStatus, providerCallId: toolCallId } of listOpenToolInstances(
    connection,
    runId,
  )) {
    const result = lifecycleStatus === 'running' ? readToolResult(connection, id) : undefined
    if (result !== undefined)
      append({
        runId,
        eventType: 'tool_call_result',
        payload: { toolCallId, result: toolResultPreview(result) },
      })
  }
}

/** Answers a call in the tool's place: it did not run, and the result says why. */
export function settleUnstarted(
  connection: Connection,
  append: AppendRunEvent,
  instanceId: string,
  given: unknown,
): void {
  const instance = readToolInstance(connection, instanceId)
  if (!instance) return
  const result = resultToStore(connection, instance, given)
  const settlement = { lifecycle: 'cancelled', outcome: 'not_started', result } as const
  if (!settleToolInstance(connection, instanceId, settlement)) return
  const payload = { toolCallId: instance.providerCallId, result: toolResultPreview(result) }
  append({ runId: instance.runId, eventType: 'tool_call_result', payload })
}

export type ToolEnd =
  | { phase: 'succeeded'; result: unknown }
  | { phase: 'failed'; errorMessage: string; stopReason?: 'timeout' | 'run_budget_exhausted' }
  /** Its run was stopped or interrupted, or the request to the model whose answer it belongs to. */
  | { phase: 'interrupted' }

/**
 * What came of a tool that has run. When its run or the call was closed meanwhile, neither changes any more: the truth is
 * added as a correction, which the model reads beside the verdict.
 */
export function settleExecution(
  connection: Connection,
  append: AppendRunEvent,
  instanceId: string,
  given: ToolEnd,
): void {
  const instance = readToolInstance(connection, instanceId)
  const run = instance && findRun(connection, instance.runId)
  // The conversation was deleted while the tool ran.
  if (!instance || !run) return
  const end = endToStore(connection, instance, given)
  const outcome = classifyExecutionOutcome(connection, instance, end.phase)
  const lifecycle = LIFECYCLES[end.phase]
  const result = resultOf(end)
  if (isTerminalRunStatus(run.status) || isSettled(instance)) {
    // Whoever has closed it said as much.
    if (end.phase !== 'interrupted')
      recordLateCorrection(connection, instance, {
        lifecycleStatus: lifecycle,
        executionOutcome: outcome,
        result,
      })
    return
  }
  if (end.phase === 'failed' && end.stopReason)
    mergeServerFields(connection, instanceId, { executionStopReason: end.stopReason })
  settleToolInstance(connection, instanceId, { lifecycle, outcome, result })
  const { runId, providerCallId: toolCallId } = instance
  const told = end.phase === 'interrupted' ? readToolResult(connection, instanceId) : result
  if (end.phase !== 'failed' && told !== undefined)
    append({
      runId,
      eventType: 'tool_call_result',
      payload: { toolCallId, result: toolResultPreview(told) },
    })
  else {
    const failure =
      end.phase === 'failed'
        ? { message: end.errorMessage }
        : ({ message: 'The call was interrupted.', wasStopped: true } as const)
    append({ runId, eventType: 'tool_call_error', payload: { toolCallId, ...failure } })
  }
}

const LIFECYCLES = { succeeded: 'completed', failed: 'error', interrupted: 'interrupted' } as const

function endToStore(connection: Connection, call: ToolInstance, end: ToolEnd): ToolEnd {
  if (end.phase === 'succeeded') return { ...end, result: resultToStore(connection, call, end.result) }
  if (end.phase === 'interrupted') return end
  const { id, runId, toolName } = call
  const place = { runId, id, toolName, kind: 'failure' } as const
  return { ...end, errorMessage: recordPorts.whatMayBeStored(connection, place, end.errorMessage) ?? '' }
}

function resultOf(end: ToolEnd): unknown {
  if (end.phase === 'succeeded') return end.result ?? null
  return end.phase === 'failed' ? { error: end.errorMessage } : undefined
}

/** In the place of what a call has written stands another text, which its author has chosen. */
export function noteCommittedSubstitution(
  connection: Connection,
  call: ToolInstance,
  { result, note }: { result: unknown; note: string },
): void {
  recordLateCorrection(connection, call, { result: resultToStore(connection, call, result), note })
}

/** How long the text of a call is by now: cards tell it, and they are drawn from the journal. */
export function noteWrittenWords(
  connection: Connection,
  { runId, providerCallId }: ToolInstance,
  wordCount: number,
): void {
  statement(
    connection,
    `UPDATE ai_assistant_run_events SET payload_json = json_set(payload_json, '$.result.wordCount', ?)
     WHERE run_id = ? AND event_type = 'tool_call_result' AND json_extract(payload_json, '$.toolCallId') = ?`,
  ).run(wordCount, runId, providerCallId)
}

function recordLateCorrection(
  connection: Connection,
  { id: instanceId, runId, stepSequence, toolName }: ToolInstance,
  correction: Record<string, unknown>,
  env: Env = systemEnv,
): void {
  const run = readRunIdentity(connection, runId)
  if (!run) return
  const messageId = ensureAssistantMessage(connection, runId, env)
  const part = { ...run, messageId, runId, stepSequence, toolName, kind: 'late_correction' }
  insertPart(connection, { ...part, payload: { ...correction, instanceId } }, env)
}
