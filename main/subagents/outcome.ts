import { z } from 'zod'
import { isTerminalRunStatus } from '../../shared/assistant/index.ts'
import { asObject } from '../../shared/assistant/tool-input/index.ts'
import type { DeliveryStatus } from '../../shared/subagents/index.ts'
import { readRunBudgetSnapshot } from '../assistant/calls/index.ts'
import {
  type AssistantRun,
  compileTranscript,
  findRun,
  loadTranscriptSnapshot,
  type NeutralToolCall,
} from '../assistant/record/index.ts'
import { fillCopy, HELPER_MAIL } from '../prompts/index.ts'
import { type Connection, type Env, logErrorMetadata, runInTransaction, systemEnv } from '../runtime/index.ts'
import { closeMail, findPendingQuestion, listUnread } from './mailbox.ts'
import { findByRun, isAtWork, listAtWork, type Subagent } from './store.ts'

const MAX_CONCLUSION = 4000
const texts = z.array(z.string().min(1).max(2000)).max(20)

/** What a helper hands over at its end. */
export const subagentReportSchema = z.strictObject({
  status: z.enum(['complete', 'partial', 'blocked']),
  conclusion: z.string().min(1).max(MAX_CONCLUSION),
  unresolved: texts
    .default([])
    .describe(
      'What of the task is not done. What the story leaves open on purpose belongs to the conclusion.',
    ),
  nextSteps: texts.default([]),
})
export type SubagentReport = z.infer<typeof subagentReportSchema>

/** What came of an activation: its own report, as far as the records bear it out. */
export interface SubagentDelivery {
  status: DeliveryStatus
  reportedStatus: SubagentReport['status'] | null
  stopReason: string
  conclusion: string
  unresolved: string[]
  nextSteps: string[]
  /** Results that the assistant can open. */
  sourceRefs: string[]
  reportSourceRef?: string
  committedWrites: { instanceId: string; toolName: string; sourceRef?: string }[]
}

/**
 * Takes in that the run of a helper has ended. Outcome and news of it are stored together, once: whoever comes second finds
 * nothing to do. Answers the helper, or null.
 */
export function endActivation(
  connection: Connection,
  childRunId: string,
  env: Env = systemEnv,
): Subagent | null {
  const helper = findByRun(connection, childRunId)
  const run = findRun(connection, childRunId)
  if (!helper || !isAtWork(helper) || !run || !isTerminalRunStatus(run.status)) return null
  const delivery = JSON.stringify(buildDelivery(connection, helper, run))
  const now = env.now()
  const { id, parentSessionId, rootRunId, childSessionId } = helper
  connection
    .prepare(
      `UPDATE ai_assistant_subagents SET status = ?, result_text = ?, error_message = ?, finished_at = ?,
         delivery_json = ? WHERE id = ?`,
    )
    .run(run.status, answerOf(connection, childRunId), run.errorMessage, now, delivery, id)
  closeMail(connection, helper)
  connection
    .prepare(
      `INSERT INTO ai_assistant_subagent_events (event_id, subagent_id, parent_session_id, parent_run_id,
         child_session_id, child_run_id, status, created_at, delivery_json) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(env.uuid(), id, parentSessionId, rootRunId, childSessionId, childRunId, run.status, now, delivery)
  return helper
}

/**
 * After every run was closed: the program begins, or ends. Each has a transaction of its own: one that can't be ended must
 * not keep the others at work.
 */
export function endLeftActivations(connection: Connection, now: number): void {
  for (const { childRunId: runId } of listAtWork(connection))
    try {
      runInTransaction(connection, () => endActivation(connection, runId))
    } catch (error) {
      logErrorMetadata('[subagents] A helper could not be marked as interrupted', error, { ids: { runId } })
    }
  // A crash of an earlier version could leave one that never got a run.
  connection
    .prepare(
      `UPDATE ai_assistant_subagents SET status = 'interrupted', finished_at = ?
       WHERE status IN ('running', 'waiting_parent')
         AND NOT EXISTS (SELECT 1 FROM ai_assistant_runs WHERE id = child_run_id)`,
    )
    .run(now)
}

const answerOf = (connection: Connection, runId: string): string =>
  (connection
    .prepare("SELECT content_text FROM ai_assistant_messages WHERE run_id = ? AND role = 'assistant'")
    .pluck()
    .get(runId) as string | undefined) ?? ''

const refOf = ({ instanceId }: NeutralToolCall): string => `tool-result:v1:${instanceId}`

/** The run, and before it those that were interrupted and that it has gone on for: they answer the same brief. */
const listRunsOfBrief = (connection: Connection, { id, sessionId, userMessageId }: AssistantRun): string[] =>
  connection
    .prepare(
      `SELECT id FROM ai_assistant_runs WHERE session_id = ? AND (id = ? OR user_message_id = ?)
       ORDER BY turn_sequence`,
    )
    .pluck()
    .all(sessionId, id, userMessageId) as string[]

function buildDelivery(connection: Connection, helper: Subagent, run: AssistantRun): SubagentDelivery {
  const { id: runId, status: ended, errorCode } = run
  const parts = listRunsOfBrief(connection, run).map((id) => {
    const snapshot = loadTranscriptSnapshot(connection, helper.childSessionId, { runId: id })
    // It is stored: what of a run lies in memory alone must not get there.
    const stored = compileTranscript({ ...snapshot, realValues: undefined })
    const made = stored.flatMap((item) => (item.kind === 'tool_step' ? item.calls : []))
    return { made, receipts: snapshot.receiptInstanceIds }
  })
  const calls = parts.flatMap(({ made }) => made)
  const receipts = new Set(parts.flatMap((part) => [...part.receipts]))
  const reports = calls.filter(({ toolName }) => toolName === 'submit_subagent_report')
  const work = calls.filter(({ toolName }) => toolName !== 'submit_subagent_report')
  const found = reports.flatMap((call) => {
    const { data } = subagentReportSchema.safeParse(asObject(call.result)?.report)
    return call.verdict.category === 'succeeded' && data ? { call, data } : []
  })
  const report = found.at(-1)
  const open = findPendingQuestion(connection, helper.id)
  // Whoever has written them was told only that they are on their way.
  const unread = listUnread(connection, helper.childSessionId, runId).map(({ content }) =>
    fillCopy(HELPER_MAIL.unread, { content }),
  )
  const whole = {
    reportedStatus: report?.data.status ?? null,
    conclusion: report?.data.conclusion ?? answerOf(connection, runId).slice(0, MAX_CONCLUSION),
    unresolved: [...(report?.data.unresolved ?? []), ...(open ? [open.content] : []), ...unread],
    nextSteps: report?.data.nextSteps ?? [],
    sourceRefs: work.filter(({ hasResult }) => hasResult).map(refOf),
    ...(report && { reportSourceRef: refOf(report.call) }),
    committedWrites: work
      .filter(({ effectClass, instanceId }) => effectClass === 'local_write' && receipts.has(instanceId))
      .map((call) => ({
        instanceId: call.instanceId,
        toolName: call.toolName,
        ...(call.hasResult && { sourceRef: refOf(call) }),
      })),
  }
  if (ended !== 'completed')
    return { ...whole, status: ended as DeliveryStatus, stopReason: errorCode ?? ended }
  const isStale = report && calls.indexOf(report.call) < calls.findLastIndex((call) => work.includes(call))
  // No run goes on for one that has left a write in doubt.
  const isInDoubt = parts.at(-1)?.made.some(({ verdict }) => ['open', 'unknown'].includes(verdict.category))
  const [status, stopReason] = isInDoubt
    ? (['partial', 'unknown_effects'] as const)
    : readRunBudgetSnapshot(connection, [runId]).wrapupClaimed
      ? (['partial', 'budget_exhausted'] as const)
      : !report
        ? (['partial', 'unstructured_report'] as const)
        : isStale
          ? (['partial', 'report_stale'] as const)
          : report.data.status !== 'complete'
            ? ([report.data.status, `reported_${report.data.status}`] as const)
            : whole.unresolved.length > 0
              ? (['partial', 'unresolved_items'] as const)
              : (['complete', 'normal'] as const)
  return { ...whole, status, stopReason }
}
