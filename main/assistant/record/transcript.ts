/*
 * Rebuilds a conversation's past in two steps. The loading step reads the stored parts, and for
 * runs still open the journal texts that no part holds yet; the compiling step turns that snapshot
 * into items without touching the database. Parts come in ordinal order, and the compiling step
 * relies on it, since it joins an answer's text and calls only when they are neighbours.
 */
import type { TerminalRunStatus } from '../../../shared/assistant/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { parsedRecord, readJournalTexts } from './journal.ts'
import { spokenSteps } from './messages.ts'
import type { ExecutionOutcome, ToolLifecycle } from './tool-instances.ts'

/**
 * What a model is told of a conversation's past, read from stored rows alone: after a restart it is the same to the
 * byte, and the provider's cache holds.
 */
export interface TranscriptSnapshot {
  sessionId: string
  parts: SnapshotPart[]
  /** What runs that have not ended have said, by request, as far as no part holds it. */
  pendingTextByRun: ReadonlyMap<string, ReadonlyMap<number, string>>
}

export interface SnapshotPart {
  id: string
  messageId: string
  /**
   * A tool part without a run is left out of the transcript, because a tool step must name its
   * run.
   */
  runId: string | null
  ordinal: number
  stepSequence: number
  role: 'user' | 'assistant'
  kind: string
  toolName: string | null
  providerCallId: string | null
  lifecycleStatus: ToolLifecycle | null
  executionOutcome: ExecutionOutcome | null
  payload: Record<string, unknown>
}

/** A call as the model declared it, with what it is told of it. */
export interface TranscriptCall {
  instanceId: string
  providerCallId: string
  toolName: string
  /**
   * Taken from the stored payload, not from the values that memory may still hold, so it does not
   * depend on the life of the process.
   */
  argsText: string
  lifecycleStatus: ToolLifecycle
  executionOutcome: ExecutionOutcome | null
  result: unknown
  /**
   * Tells a stored result of null from no result at all.
   */
  hasResult: boolean
}

export type TranscriptItem = TextItem | ToolStepItem

export interface ToolStepItem {
  kind: 'tool_step'
  runId: string
  stepSequence: number
  /**
   * The place of the first call, even when text of the same answer stood before it.
   */
  ordinal: number
  /** What the answer said before its calls. */
  assistantText: string
  calls: TranscriptCall[]
}

export interface TextItem {
  kind: 'text'
  role: 'user' | 'assistant'
  text: string
  messageId: string | null
  runId: string | null
  ordinal: number
  /** The run ended before its answer did. */
  incompleteTerminalKind?: TerminalRunStatus
  stepSequence: number
}

export function loadTranscriptSnapshot(connection: Connection, sessionId: string): TranscriptSnapshot {
  const rows = connection
    .prepare(
      `SELECT p.id, p.message_id AS messageId, p.run_id AS runId, p.ordinal, p.step_sequence AS stepSequence,
         m.role, p.kind, p.tool_name AS toolName, p.provider_call_id AS providerCallId,
         p.lifecycle_status AS lifecycleStatus, p.execution_outcome AS executionOutcome,
         p.payload_json AS payloadJson
       FROM ai_assistant_message_parts p JOIN ai_assistant_messages m ON m.id = p.message_id
       WHERE p.session_id = ? ORDER BY p.ordinal`,
    )
    .all(sessionId) as (Omit<SnapshotPart, 'payload'> & { payloadJson: string })[]
  // Only these runs can have text outside their parts that is added here; for a run in another
  // state the parts alone count.
  const live = connection
    .prepare(
      "SELECT id FROM ai_assistant_runs WHERE session_id = ? AND status IN ('running', 'waiting_user')",
    )
    .pluck()
    .all(sessionId) as string[]
  return {
    sessionId,
    parts: rows.map(({ payloadJson, ...part }) => ({ ...part, payload: parsedRecord(payloadJson) })),
    pendingTextByRun: new Map(live.map((runId) => [runId, readUnspokenTexts(connection, runId)])),
  }
}

function readUnspokenTexts(connection: Connection, runId: string): Map<number, string> {
  const spoken = spokenSteps(connection, runId)
  // A step that is already spoken is skipped, or its text would appear twice.
  return new Map([...readJournalTexts(connection, runId)].filter(([step]) => !spoken.has(step)))
}

/** The past in the order in which it was said. */
export function compileTranscript({ parts, pendingTextByRun }: TranscriptSnapshot): TranscriptItem[] {
  const items: TranscriptItem[] = []
  for (const part of parts) {
    // Parts of other kinds than text and tool, such as late corrections, pass neither test and add
    // nothing.
    if (part.kind === 'text') items.push(textOf(part))
    if (part.kind !== 'tool' || !part.runId) continue
    const { runId, stepSequence, ordinal } = part
    const last = items.at(-1)
    // Only the last item is compared. A text at ordinal 4 and calls at 5 and 6 of one step become
    // a single item with ordinal 5 and two calls; anything between the calls would start a second
    // item.
    if (last?.runId === runId && last.stepSequence === stepSequence && last.kind === 'tool_step') {
      last.calls.push(callOf(part))
      continue
    }
    // An answer's text and its calls are one message.
    const isSameAnswer = last?.kind === 'text' && last.runId === runId && last.stepSequence === stepSequence
    // The role matters: a user's text with the same run and step must stay an item of its own.
    const assistantText = isSameAnswer && last.role === 'assistant' ? last.text : ''
    // The text now lives in the tool step, so its own item goes. An empty one is left for the
    // filter at the end.
    if (assistantText) items.pop()
    items.push({ kind: 'tool_step', runId, stepSequence, ordinal, assistantText, calls: [callOf(part)] })
  }
  for (const [runId, texts] of pendingTextByRun)
    for (const [stepSequence, text] of texts) {
      // This text has no stored part and so no ordinal; the largest safe integer places it behind
      // all that have one.
      const place = { messageId: null, runId, stepSequence, ordinal: Number.MAX_SAFE_INTEGER }
      items.push({ kind: 'text', role: 'assistant', text, ...place })
    }
  // Empty texts are dropped, but a tool step stays even when nothing was said before its calls.
  return items.filter((item) => item.kind !== 'text' || item.text)
}

function textOf({ role, payload, messageId, runId, ordinal, stepSequence }: SnapshotPart): TextItem {
  const { text, referenceContext, terminalKind } = payload
  // Without a terminal kind, or with 'completed', the item carries no mark at all.
  const isIncomplete = typeof terminalKind === 'string' && terminalKind !== 'completed'
  return {
    kind: 'text',
    role,
    text: [text, referenceContext].filter((piece) => typeof piece === 'string' && piece).join('\n\n'),
    messageId,
    runId,
    ordinal,
    stepSequence,
    ...(isIncomplete && { incompleteTerminalKind: terminalKind as TerminalRunStatus }),
  }
}

const callOf = (part: SnapshotPart): TranscriptCall => ({
  instanceId: part.id,
  providerCallId: part.providerCallId ?? part.id,
  toolName: part.toolName ?? '',
  argsText: typeof part.payload.args === 'string' ? part.payload.args : '{}',
  lifecycleStatus: part.lifecycleStatus ?? 'interrupted',
  executionOutcome: part.executionOutcome,
  result: part.payload.result,
  hasResult: 'result' in part.payload,
})
