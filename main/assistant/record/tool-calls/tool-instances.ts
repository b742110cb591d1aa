import type { InteractionKind, ToolEffectClass } from '../../../../shared/assistant/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { type Connection, type Env, statement, systemEnv } from '../../../runtime/index.ts'
import { ensureAssistantMessage, insertPart, readRunIdentity } from '../messages.ts'
import { recordPorts } from '../ports.ts'
import { shownPart, toolResultPreview } from './tool-results.ts'

/**
 * Every call of a tool is one stored instance. It alone says what was asked, who decided, whether the call ran and what
 * came of it; journal and pages hold shortened copies. A settled instance never changes again.
 */
export interface ToolInstance {
  id: string
  runId: string
  sessionId: string
  /** The request to the model whose answer declared the call. */
  stepSequence: number
  providerCallId: string
  toolName: string
  lifecycleStatus: ToolLifecycle
  effectClass: StoredEffectClass
  executionOutcome: ExecutionOutcome | null
  interactionKind: InteractionKind | null
  interaction: Record<string, unknown> | null
  /** The text of the arguments as the model sent them, repaired where that was needed, even if not all may be stored. */
  args: string
  /** What the program has found out about the call. No model can write here. */
  server: ServerFields
}

type ServerFields = Record<string, unknown>

/** In earlier versions some writes went through other hands, and left no receipt here. */
export type StoredEffectClass = ToolEffectClass | 'pipeline_write'

/** Whether nothing in the record can prove that such a call had no effect. */
export const leavesNoProof = (effectClass: StoredEffectClass | null): boolean =>
  effectClass === 'external' || effectClass === 'pipeline_write'

export type SettledLifecycle = 'completed' | 'rejected' | 'cancelled' | 'interrupted' | 'error'
export type ToolLifecycle =
  | 'awaiting_execution'
  | 'approval_required'
  | 'ask_pending'
  | 'running'
  | SettledLifecycle

export type ExecutionOutcome =
  | 'succeeded'
  | 'committed'
  | 'not_started'
  | 'failed'
  | 'failed_unknown'
  | 'interrupted_unknown'

const SETTLED: ReadonlySet<string> = new Set(['completed', 'rejected', 'cancelled', 'interrupted', 'error'])
/** Earlier versions stored calls before their arguments were whole, in states that no new call has. */
const OPEN = `kind = 'tool' AND coalesce(lifecycle_status, '') NOT IN ('${[...SETTLED].join("', '")}')`

export const isSettled = ({ lifecycleStatus }: Pick<ToolInstance, 'lifecycleStatus'>): boolean =>
  SETTLED.has(lifecycleStatus)

interface NewToolInstance {
  id?: string
  runId: string
  stepSequence: number
  providerCallId: string
  toolName: string
  args: string
  effectClass: StoredEffectClass
}

/** The same call of the same request is one instance. Answers null when the run is gone. */
export function recordToolInstance(
  connection: Connection,
  input: NewToolInstance,
  env: Env = systemEnv,
): string | null {
  const { runId, stepSequence, providerCallId, args, ...described } = input
  const run = readRunIdentity(connection, runId)
  if (!run) return null
  const known = connection
    .prepare(
      `SELECT id FROM ai_assistant_message_parts
       WHERE kind = 'tool' AND run_id = ? AND step_sequence = ? AND provider_call_id = ?`,
    )
    .pluck()
    .get(runId, stepSequence, providerCallId) as string | undefined
  const part = { ...run, ...described, runId, stepSequence, providerCallId, kind: 'tool' }
  const messageId = ensureAssistantMessage(connection, runId, env)
  return (
    known ??
    insertPart(
      connection,
      { ...part, messageId, lifecycleStatus: 'awaiting_execution', payload: { args } },
      env,
    )
  )
}

export const readToolInstance = (connection: Connection, id: string): ToolInstance | undefined =>
  select(connection, 'id = ?', id)[0]

/** Call ids are fresh over a whole conversation; should a provider repeat one all the same, its last call is meant. */
export const readToolCall = (
  connection: Connection,
  runId: string,
  providerCallId: string,
): ToolInstance | undefined =>
  select(connection, 'run_id = ? AND provider_call_id = ?', runId, providerCallId).at(-1)

export const listOpenToolInstances = (connection: Connection, runId: string): ToolInstance[] =>
  select(connection, `run_id = ? AND ${OPEN}`, runId)

export const listToolInstances = (connection: Connection, runId: string): ToolInstance[] =>
  select(connection, 'run_id = ?', runId)

export interface SettledCall extends Pick<
  ToolInstance,
  'id' | 'toolName' | 'args' | 'effectClass' | 'lifecycleStatus'
> {
  /** The answer of the model that it came in. */
  answer: string
  /** As JSON. */
  result: string
  createdAt: number
}

/** Calls of these runs whose results the model still reads, since no summary stands for them; in their order. */
export const listSettledCallIds = (connection: Connection, runIds: readonly string[]): string[] =>
  statement(
    connection,
    `SELECT id FROM ai_assistant_message_parts p
     WHERE kind = 'tool' AND run_id IN (SELECT value FROM json_each(?)) AND result_preview IS NOT NULL
       AND NOT EXISTS (SELECT 1 FROM ai_assistant_compaction_checkpoints c
         WHERE c.session_id = p.session_id AND c.covers_through_ordinal >= p.ordinal)
     ORDER BY created_at, ordinal`,
  )
    .pluck()
    .all(JSON.stringify(runIds)) as string[]

/** With what memory still holds of a call whose words are not stored. */
export function readSettledCall(connection: Connection, id: string): SettledCall {
  const { sessionId, ...call } = statement(
    connection,
    `SELECT id, session_id AS sessionId, tool_name AS toolName, effect_class AS effectClass, lifecycle_status AS lifecycleStatus,
       json_extract(payload_json, '$.args') AS args, payload_json -> '$.result' AS result, created_at AS createdAt,
       run_id || ':' || step_sequence AS answer
     FROM ai_assistant_message_parts WHERE id = ?`,
  ).get(id) as SettledCall & { sessionId: string }
  const real = recordPorts.realValues(sessionId)?.get(id) ?? {}
  return {
    ...call,
    args: real.args ?? call.args,
    result: 'result' in real ? JSON.stringify(real.result) : call.result,
  }
}

/** Ids that no new call of the conversation may bear, also those of answers that broke off: pages have shown them. */
export const listToolCallIds = (connection: Connection, sessionId: string): string[] =>
  statement(
    connection,
    `SELECT json_extract(e.payload_json, '$.toolCallId')
     FROM ai_assistant_runs r JOIN ai_assistant_run_events e ON e.run_id = r.id
     WHERE r.session_id = ? AND e.event_type = 'tool_call_started'`,
  )
    .pluck()
    .all(sessionId) as string[]

export function setToolLifecycle(
  connection: Connection,
  id: string,
  lifecycle: Exclude<ToolLifecycle, SettledLifecycle>,
): boolean {
  return change(connection, id, OPEN, 'lifecycle_status = @lifecycle', { lifecycle })
}

/** Adds to what the program knows of an open call. */
export function mergeServerFields(connection: Connection, id: string, fields: ServerFields): void {
  const known = readToolInstance(connection, id)
  if (!known) return
  const server = JSON.stringify({ ...known.server, ...fields })
  change(connection, id, OPEN, `payload_json = json_set(payload_json, '$.${SERVER}', json(@server))`, {
    server,
  })
}

/** Parks an open call until its author has decided, or notes that nobody needs to. */
export function setInteraction(
  connection: Connection,
  id: string,
  lifecycle: 'approval_required' | 'ask_pending' | 'awaiting_execution',
  interaction: { kind: InteractionKind } & Record<string, unknown>,
): boolean {
  const set = 'lifecycle_status = @lifecycle, interaction_kind = @kind, interaction_json = @interaction'
  const { kind } = interaction
  return change(connection, id, OPEN, set, { lifecycle, kind, interaction: JSON.stringify(interaction) })
}

/** Only one decision ever counts: whoever comes second gets false. */
export function storeApproval(
  connection: Connection,
  id: string,
  interaction: { kind: 'approval'; approved: boolean; reason?: string },
): boolean {
  const lifecycle = interaction.approved ? 'awaiting_execution' : 'rejected'
  return change(
    connection,
    id,
    "lifecycle_status = 'approval_required'",
    'lifecycle_status = @lifecycle, interaction_json = @interaction',
    { lifecycle, interaction: JSON.stringify(interaction) },
  )
}

/** What the author has said is the call's result: its tool never runs. Whoever comes second gets false. */
export function storeAnswer(
  connection: Connection,
  id: string,
  interaction: { kind: InteractionKind } & Record<string, unknown>,
  result: unknown,
): boolean {
  const waiting = interaction.kind === 'ask' ? 'ask_pending' : 'approval_required'
  return change(
    connection,
    id,
    `lifecycle_status = '${waiting}'`,
    `lifecycle_status = 'completed', execution_outcome = 'succeeded', interaction_json = @interaction, ${RESULT}`,
    { interaction: JSON.stringify(interaction), ...resultColumns(result) },
  )
}

export interface Settlement {
  lifecycle: SettledLifecycle
  outcome: ExecutionOutcome
  result?: unknown
}

/** What came of a call. Answers false when the call is settled already: its first end counts. */
export function settleToolInstance(connection: Connection, id: string, settlement: Settlement): boolean {
  const { lifecycle, outcome, result } = settlement
  const columns = result === undefined ? {} : resultColumns(result)
  const set = `lifecycle_status = @lifecycle, execution_outcome = @outcome${result === undefined ? '' : `, ${RESULT}`}`
  return change(connection, id, OPEN, set, { lifecycle, outcome, ...columns })
}

/** What a call that is still at work has saved, in the transaction that saves it. Its end brings the result itself. */
export function keepResult(connection: Connection, call: CallPlace, result: unknown): void {
  const set = "payload_json = json_set(payload_json, '$.result', json(@result))"
  change(connection, call.id, OPEN, set, { result: JSON.stringify(resultToStore(connection, call, result)) })
}

type CallPlace = Pick<ToolInstance, 'id' | 'runId' | 'toolName'>

export const resultToStore = (
  connection: Connection,
  { id, runId, toolName }: CallPlace,
  result: unknown,
): unknown => recordPorts.whatMayBeStored(connection, { runId, id, toolName, kind: 'result' }, result)

export function readToolResult(connection: Connection, id: string): unknown {
  const json = connection
    .prepare("SELECT payload_json FROM ai_assistant_message_parts WHERE id = ? AND kind = 'tool'")
    .pluck()
    .get(id) as string | undefined
  return parsedRecord(json ?? null).result
}

/**
 * What a model may read of a settled call of this conversation, or of a helper's that it has sent out. Of a tool that ended
 * after its call was closed, the real result counts.
 */
export function readShownResult(
  connection: Connection,
  readerSessionId: string,
  id: string,
): { result: unknown } | undefined {
  const call = readToolInstance(connection, id)
  if (!call || !isSettled(call)) return undefined
  const { sessionId } = call
  const isOfHelper = () =>
    connection
      .prepare('SELECT 1 FROM ai_assistant_sessions WHERE id = ? AND parent_session_id = ?')
      .get(sessionId, readerSessionId) !== undefined
  if (sessionId !== readerSessionId && !isOfHelper()) return undefined
  const real = recordPorts.realValues(sessionId)?.get(id)
  if (real && 'result' in real) return { result: shownPart(real.result) }
  const results = listToolResults(connection, call)
  return results.length > 0 ? { result: shownPart(results[0]) } : undefined
}

/** What is known to have come of a call, the latest first: of some more becomes known after their end. */
export function listToolResults(
  connection: Connection,
  { id, sessionId }: Pick<ToolInstance, 'id' | 'sessionId'>,
): unknown[] {
  const payloads = statement(
    connection,
    `SELECT payload_json FROM ai_assistant_message_parts
     WHERE session_id = @sessionId AND (id = @id OR kind = 'late_correction'
       AND json_extract(payload_json, '$.instanceId') = @id)
     ORDER BY ordinal DESC`,
  )
    .pluck()
    .all({ sessionId, id }) as string[]
  return payloads.map(parsedRecord).flatMap((payload) => ('result' in payload ? [payload.result] : []))
}

/** A local write leaves its receipt in its own transaction: without one, nothing was changed. */
export const hasWriteReceipt = (connection: Connection, id: string): boolean =>
  statement(connection, 'SELECT 1 FROM tool_write_receipts WHERE tool_instance_id = ?').get(id) !== undefined

export function classifyExecutionOutcome(
  connection: Connection,
  { id, effectClass }: Pick<ToolInstance, 'id' | 'effectClass'>,
  phase: 'succeeded' | 'failed' | 'interrupted',
): ExecutionOutcome {
  if (phase === 'succeeded') return 'succeeded'
  if (effectClass === 'local_write') return hasWriteReceipt(connection, id) ? 'committed' : 'not_started'
  if (leavesNoProof(effectClass)) return `${phase}_unknown`
  return phase === 'failed' ? 'failed' : 'not_started'
}

/** Beside the arguments, where nothing that a model sends can reach it. */
export const SERVER = '__quillvaneServer'

const RESULT = "payload_json = json_set(payload_json, '$.result', json(@result)), result_preview = @preview"
const resultColumns = (result: unknown) => ({
  result: JSON.stringify(result ?? null),
  preview: JSON.stringify(toolResultPreview(result ?? null)),
})

function change(
  connection: Connection,
  id: string,
  guard: string,
  set: string,
  values: Record<string, string>,
): boolean {
  const sql = `UPDATE ai_assistant_message_parts SET ${set}, updated_at = @now WHERE id = @id AND ${guard}`
  return statement(connection, sql).run({ ...values, id, now: systemEnv.now() }).changes === 1
}

type Row = Omit<ToolInstance, 'interaction' | 'server'> & {
  interactionJson: string | null
  server: string | null
}

function select(connection: Connection, condition: string, ...values: string[]): ToolInstance[] {
  const sql = `SELECT id, run_id AS runId, session_id AS sessionId, step_sequence AS stepSequence,
      provider_call_id AS providerCallId, tool_name AS toolName, lifecycle_status AS lifecycleStatus,
      effect_class AS effectClass, execution_outcome AS executionOutcome, interaction_kind AS interactionKind,
      interaction_json AS interactionJson, json_extract(payload_json, '$.args') AS args,
      json_extract(payload_json, '$.${SERVER}') AS server
    FROM ai_assistant_message_parts WHERE kind = 'tool' AND ${condition} ORDER BY ordinal`
  return (statement(connection, sql).all(...values) as Row[]).map(({ interactionJson, server, ...row }) => ({
    ...row,
    args: recordPorts.realValues(row.sessionId)?.get(row.id)?.args ?? row.args,
    interaction: interactionJson === null ? null : parsedRecord(interactionJson),
    server: parsedRecord(server),
  }))
}
