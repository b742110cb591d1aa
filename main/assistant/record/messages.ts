import {
  COMPOSER_SEGMENTS_PART_TYPE,
  type ComposerSegment,
  type TerminalRunStatus,
} from '../../../shared/assistant/index.ts'
import type { AssistantImageReference } from '../../../shared/media/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { advanceMemoryAuthorRevision } from '../../story/index.ts'
import { readJournalTexts } from './journal.ts'
import { recordPorts } from './ports.ts'
import { readLatestCompactionCheckpoint } from './transcript/checkpoints.ts'

// What was said. A message is only a container; its parts hold the author's text, the answer's text and reasoning and,
// in the order of the conversation, every call of a tool. The model's context is made from these rows alone.

/** Whose words they are. */
export type ContentOrigin = 'author' | 'agent_delegation' | 'runtime' | 'assistant' | 'reference' | 'unknown'

interface AuthoredMessage {
  messageId: string
  sessionId: string
  runId: string
  turnSequence: number
  content: string
  /** What the references of the message say, for the model. */
  referenceContext?: string
  images?: readonly AssistantImageReference[]
  origin?: ContentOrigin
  segments?: readonly ComposerSegment[]
}

/** A message that is there already stays as it is. */
export function appendAuthoredTurn(
  connection: Connection,
  input: AuthoredMessage,
  env: Env = systemEnv,
): void {
  const { messageId, sessionId, runId, turnSequence, content, origin = 'unknown' } = input
  if (connection.prepare('SELECT 1 FROM ai_assistant_messages WHERE id = ?').get(messageId)) return
  insertMessage(
    connection,
    { id: messageId, sessionId, runId, role: 'user', content, status: 'completed' },
    env,
  )
  const part = { sessionId, messageId, runId, turnSequence, stepSequence: 0 }
  const payload = {
    text: content,
    referenceContext: input.referenceContext,
    images: input.images?.length ? input.images : undefined,
    provenance: { version: 1, origin },
    memoryAuthorRevision: origin === 'author' ? advanceMemoryAuthorRevision(connection) : undefined,
  }
  insertPart(connection, { ...part, id: messageId, kind: 'text', payload }, env)
  if (input.segments?.length) {
    const display = { type: COMPOSER_SEGMENTS_PART_TYPE, segments: input.segments }
    insertPart(connection, { ...part, kind: 'display', payload: display }, env)
  }
}

/**
 * Keeps the reasoning of one request, so that a later one can send it back to the model that said it. What no tool call
 * followed is `trailing`. Said again, it replaces what was kept.
 */
export function recordStepReasoning(
  connection: Connection,
  input: { runId: string; stepSequence: number; text: string; trailing?: boolean },
  env: Env = systemEnv,
): string | null {
  const { runId, stepSequence, text, trailing = false } = input
  const run = readRunIdentity(connection, runId)
  if (!text || !run) return null
  const known = connection
    .prepare(
      `SELECT id FROM ai_assistant_message_parts
       WHERE run_id = ? AND step_sequence = ? AND kind = 'reasoning' AND provider_payload_json IS NULL
         AND coalesce(json_extract(payload_json, '$.trailing'), 0) = ?`,
    )
    .pluck()
    .get(runId, stepSequence, trailing ? 1 : 0) as string | undefined
  const id = known ?? env.uuid()
  const kept = recordPorts.whatMayBeStored(connection, { runId, id, kind: 'thought', phase: 'final' }, text)
  if (kept === null) return null
  const payload = { itemType: 'reasoning', text: kept, trailing }
  if (known) {
    connection
      .prepare('UPDATE ai_assistant_message_parts SET payload_json = ?, updated_at = ? WHERE id = ?')
      .run(JSON.stringify(payload), env.now(), id)
    return id
  }
  return insertPart(
    connection,
    {
      id,
      sessionId: run.sessionId,
      messageId: ensureAssistantMessage(connection, runId, env),
      runId,
      turnSequence: run.turnSequence,
      stepSequence,
      kind: 'reasoning',
      payload,
      identityJson: run.identityJson,
    },
    env,
  )
}

/** Keeps a whole answer as its model gave it, for the same model alone: any other reads what was said. */
export function recordStepItems(
  connection: Connection,
  { runId, stepSequence, items }: { runId: string; stepSequence: number; items: readonly object[] },
  env: Env = systemEnv,
): void {
  const run = readRunIdentity(connection, runId)
  if (!run || !items.length) return
  const kept = recordPorts.whatMayBeStored(connection, { runId, kind: 'items' }, items)
  if (!kept) return
  const messageId = ensureAssistantMessage(connection, runId, env)
  const part = { ...run, messageId, runId, stepSequence, kind: 'provider_items' }
  insertPart(connection, { ...part, payload: { items: kept } }, env)
}

/** Keeps what others have written to a run while it works: its model reads it from here on, as if it had been told. */
export function keepMail(
  connection: Connection,
  { runId, text, origin }: { runId: string; text: string; origin: ContentOrigin },
  env: Env = systemEnv,
): void {
  const run = readRunIdentity(connection, runId)
  if (!run) return
  const { sessionId, turnSequence } = run
  const part = { sessionId, turnSequence, runId, stepSequence: 0, kind: 'mail' }
  const messageId = ensureAssistantMessage(connection, runId, env)
  const payload = { text, provenance: { version: 1, origin } }
  insertPart(connection, { ...part, messageId, payload }, env)
}

/** The message that a run answers with. It begins with the first thing that is kept of the answer. */
export function ensureAssistantMessage(connection: Connection, runId: string, env: Env = systemEnv): string {
  const known = findAssistantMessage(connection, runId)
  if (known) return known
  const run = readRunIdentity(connection, runId)
  if (!run) throw new Error('Assistant run does not exist.')
  const id = env.uuid()
  const { sessionId } = run
  insertMessage(
    connection,
    { id, sessionId, runId, role: 'assistant', content: '', status: 'streaming' },
    env,
  )
  return id
}

export function findAssistantMessage(connection: Connection, runId: string): string | null {
  const row = statement(
    connection,
    "SELECT id FROM ai_assistant_messages WHERE run_id = ? AND role = 'assistant' ORDER BY sequence LIMIT 1",
  ).get(runId) as { id: string } | undefined
  return row?.id ?? null
}

/**
 * Keeps what one request's answer has said, before the calls that it declares: the model gets both in one message. Said
 * again, it changes nothing.
 */
function recordStepText(
  connection: Connection,
  { runId, stepSequence, text, terminalKind }: StepText,
  env: Env = systemEnv,
): void {
  const run = readRunIdentity(connection, runId)
  if (!text || !run || spokenSteps(connection, runId).has(stepSequence)) return
  const { sessionId, turnSequence } = run
  const messageId = ensureAssistantMessage(connection, runId, env)
  const part = { sessionId, messageId, runId, turnSequence, stepSequence, kind: 'text' }
  insertPart(connection, { ...part, payload: { text, terminalKind } }, env)
}

interface StepText {
  runId: string
  stepSequence: number
  text: string
  /** How the run has ended; only of the last text of a run. */
  terminalKind?: TerminalRunStatus
}

/**
 * Gives the answer what none of its parts has said yet. A run that was cut short keeps what it had said; `finalText`
 * serves a run that has streamed nothing.
 */
export function closeForRun(
  connection: Connection,
  runId: string,
  { status, finalText = '' }: { status: TerminalRunStatus; finalText?: string },
  env: Env = systemEnv,
): void {
  const streamed = [...readJournalTexts(connection, runId).values()].join('')
  const text = streamed || finalText.trim()
  if (!text && !findAssistantMessage(connection, runId)) return
  const messageId = ensureAssistantMessage(connection, runId, env)
  if (streamed) keepSpokenTexts(connection, runId, status, env)
  else recordStepText(connection, { runId, stepSequence: 0, text, terminalKind: status }, env)
  connection
    .prepare('UPDATE ai_assistant_messages SET status = ?, content_text = ?, updated_at = ? WHERE id = ?')
    .run(status, text, env.now(), messageId)
}

/**
 * Gives every request that has said something its part, in their order. Called before a new request, since one that
 * broke off must stand before what comes after it.
 */
export function keepSpokenTexts(
  connection: Connection,
  runId: string,
  terminalKind?: TerminalRunStatus,
  env: Env = systemEnv,
): void {
  const unspoken = readUnspokenTexts(connection, runId)
  const last = unspoken.at(-1)?.[0]
  for (const [stepSequence, text] of unspoken) {
    const end = stepSequence === last ? terminalKind : undefined
    recordStepText(connection, { runId, stepSequence, text, terminalKind: end }, env)
  }
}

/**
 * What a run has said, by request, as far as no part holds it. With calls, everything said before them is kept, unless an
 * earlier version has begun the run: those kept nothing before its end.
 */
export function readUnspokenTexts(
  connection: Connection,
  runId: string,
): [stepSequence: number, text: string][] {
  const spoken = spokenSteps(connection, runId)
  const lastCall = statement(
    connection,
    `SELECT coalesce(max(sequence), 0) FROM ai_assistant_run_events
     WHERE run_id = ? AND event_type = 'tool_call_input_complete'`,
  ).pluck()
  const sinceSequence = spoken.size > 0 ? (lastCall.get(runId) as number) : 0
  const texts = [...readJournalTexts(connection, runId, { sinceSequence })]
  return texts.filter(([stepSequence]) => !spoken.has(stepSequence))
}

/** The requests of a run whose text stands in a part already. */
function spokenSteps(connection: Connection, runId: string): ReadonlySet<number> {
  const steps = statement(
    connection,
    `SELECT step_sequence FROM ai_assistant_message_parts
     WHERE run_id = @runId AND kind = 'text' AND message_id IN (
       SELECT id FROM ai_assistant_messages WHERE run_id = @runId AND role = 'assistant')`,
  ).pluck()
  return new Set(steps.all({ runId }) as number[])
}

/** Whether the model of the next answer must be able to see. What a summary stands for, it is not shown. */
export function hasPictures(connection: Connection, sessionId: string): boolean {
  const checkpoint = readLatestCompactionCheckpoint(connection, sessionId)
  const floor = checkpoint?.coversThroughOrdinal ?? 0
  const retained = JSON.stringify(checkpoint?.retainedPartIds ?? [])
  // To look for the word is much cheaper than to parse each answer.
  const pictures = statement(
    connection,
    `SELECT 1 FROM ai_assistant_message_parts
     WHERE session_id = ? AND kind = 'text' AND instr(payload_json, '"images"')
       AND payload_json -> '$.images' IS NOT NULL
       AND (ordinal > ? OR id IN (SELECT value FROM json_each(?))) LIMIT 1`,
  )
  return pictures.get(sessionId, floor, retained) !== undefined
}

export interface RunIdentity {
  sessionId: string
  turnSequence: number
  /** Who said it: reasoning goes back only to the same model. */
  identityJson: string
}

export function readRunIdentity(connection: Connection, runId: string): RunIdentity | undefined {
  const row = statement(
    connection,
    `SELECT session_id AS sessionId, turn_sequence AS turnSequence, provider_id AS providerId,
       model_id AS modelId, api_mode AS apiMode, tool_bundle_hash AS toolBundleHash
     FROM ai_assistant_runs WHERE id = ?`,
  ).get(runId) as (Omit<RunIdentity, 'identityJson'> & Record<string, unknown>) | undefined
  if (!row) return undefined
  const { sessionId, turnSequence, ...identity } = row
  return { sessionId, turnSequence, identityJson: JSON.stringify(identity) }
}

interface NewMessage {
  id: string
  sessionId: string
  runId: string
  role: 'user' | 'assistant'
  content: string
  status: string
}

function insertMessage(connection: Connection, message: NewMessage, env: Env): void {
  const { id, sessionId, runId, role, content, status } = message
  const now = env.now()
  connection
    .prepare(
      `INSERT INTO ai_assistant_messages (id, session_id, run_id, sequence, role, content_text, status,
         created_at, updated_at)
       VALUES (?, ?, ?, (SELECT coalesce(max(sequence), 0) + 1 FROM ai_assistant_messages WHERE session_id = ?),
         ?, ?, ?, ?, ?)`,
    )
    .run(id, sessionId, runId, sessionId, role, content, status, now, now)
}

interface NewPart {
  id?: string
  sessionId: string
  messageId: string
  runId: string
  turnSequence: number
  stepSequence: number
  kind: string
  payload: object
  identityJson?: string
  toolName?: string
  providerCallId?: string
  lifecycleStatus?: string
  effectClass?: string
}

/** Every part gets the next place in its message and in the conversation. */
export function insertPart(connection: Connection, part: NewPart, env: Env): string {
  const { id = env.uuid() } = part
  const now = env.now()
  statement(
    connection,
    `INSERT INTO ai_assistant_message_parts (id, session_id, message_id, run_id, turn_sequence, step_sequence,
       part_sequence, ordinal, kind, payload_json, provider_identity_json, tool_name, provider_call_id,
       lifecycle_status, effect_class, created_at, updated_at)
     VALUES (@id, @sessionId, @messageId, @runId, @turnSequence, @stepSequence,
       (SELECT coalesce(max(part_sequence), 0) + 1 FROM ai_assistant_message_parts WHERE message_id = @messageId),
       (SELECT coalesce(max(ordinal), 0) + 1 FROM ai_assistant_message_parts WHERE session_id = @sessionId),
       @kind, @payloadJson, @identityJson, @toolName, @providerCallId, @lifecycleStatus, @effectClass, @now, @now)`,
  ).run({
    ...part,
    payload: undefined,
    identityJson: part.identityJson ?? null,
    toolName: part.toolName ?? null,
    providerCallId: part.providerCallId ?? null,
    lifecycleStatus: part.lifecycleStatus ?? null,
    effectClass: part.effectClass ?? null,
    payloadJson: JSON.stringify(part.payload),
    id,
    now,
  })
  return id
}
