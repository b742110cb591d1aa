/*
 * Stores the runs of a conversation as rows of ai_assistant_runs and reads them back as
 * AssistantRun objects. A run is inserted as running with the next turn number; transitionRunRow
 * then moves its status until it reaches an end, and refuses to move it further. That step reads
 * the run, checks the move against its status and journal, writes the row and then brings the
 * notification in step. Nothing here opens a transaction, so a caller whose steps must succeed or
 * fail together has to wrap them itself.
 */
import {
  type AssistantApiMode,
  type AssistantRunStatus,
  type InteractionKind,
  isTerminalRunStatus,
  type RunRole,
} from '../../../../shared/assistant/index.ts'
import { AppIpcError } from '../../../ipc/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../../runtime/index.ts'
import { readNotificationOf } from '../../../shell/index.ts'
import { projectAssistantNotification } from './notification.ts'

/** One message of the author's at work. A conversation has at most one run that has not ended. */
export interface AssistantRun {
  id: string
  sessionId: string
  role: RunRole
  turnSequence: number
  status: AssistantRunStatus
  providerId: string
  modelId: string
  apiMode: AssistantApiMode
  userMessageId: string | null
  /**
   * Set while the run waits for the author; transitionRunRow clears it on a move to another
   * status.
   */
  waitingInteractionKind: InteractionKind | null
  lastEventSequence: number
  errorCode: string | null
  errorMessage: string | null
  inputTokens: number | null
  outputTokens: number | null
  cachedInputTokens: number | null
  toolBundleHash: string | null
  startedAt: number
  updatedAt: number
  /**
   * Null until a transition to a terminal status writes the time of that transition here.
   */
  finishedAt: number | null
}

/**
 * What is left out is stored as NULL. Without turnContextJson a run can't be continued later, as
 * summaries and readRunTurnContext both need it.
 */
export interface NewRun {
  sessionId: string
  role: RunRole
  providerId: string
  modelId: string
  apiMode: AssistantApiMode
  userMessageId?: string | null
  toolBundleHash?: string | null
  turnContextJson?: string
}

/**
 * Refuses with CONFLICT while the conversation has a run that is running or waits for the author.
 * The check stands before both writes, so a refused call changes nothing.
 */
export function createRun(connection: Connection, input: NewRun, env: Env = systemEnv): AssistantRun {
  const id = env.uuid()
  const now = env.now()
  const live =
    "SELECT 1 FROM ai_assistant_runs WHERE session_id = ? AND status IN ('running', 'waiting_user')"
  if (connection.prepare(live).get(input.sessionId))
    throw new AppIpcError('CONFLICT', 'Session already has an active (non-terminal) run.')
  // Where an earlier version read a book, the author goes on: the conversation no longer ends with that task.
  connection
    .prepare('UPDATE ai_assistant_sessions SET deconstruction_task_id = NULL WHERE id = ?')
    .run(input.sessionId)
  // The turn number is worked out inside the insert: one more than the highest of the
  // conversation, so 1 for its first run and 4 after turns 1, 2 and 3. That is why the session id
  // is bound twice.
  connection
    .prepare(
      `INSERT INTO ai_assistant_runs (id, session_id, role, turn_sequence, status, provider_id, model_id, api_mode,
         user_message_id, tool_bundle_hash, turn_context_json, started_at, updated_at)
       VALUES (?, ?, ?, (SELECT coalesce(max(turn_sequence), 0) + 1 FROM ai_assistant_runs WHERE session_id = ?),
         'running', ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      id,
      input.sessionId,
      input.role,
      input.sessionId,
      input.providerId,
      input.modelId,
      input.apiMode,
      input.userMessageId ?? null,
      input.toolBundleHash ?? null,
      input.turnContextJson ?? null,
      now,
      now,
    )
  // Read back, since the turn number and the column defaults are known to the database alone.
  return requireRun(connection, id)
}

/** The digest of all that it can call. */
export function keepToolBundle(connection: Connection, runId: string, toolBundleHash: string): void {
  // The first digest stays: once the column is filled, by createRun or by an earlier call, a
  // further call matches no row and changes nothing.
  connection
    .prepare('UPDATE ai_assistant_runs SET tool_bundle_hash = ? WHERE id = ? AND tool_bundle_hash IS NULL')
    .run(toolBundleHash, runId)
}

export function findRun(connection: Connection, runId: string): AssistantRun | undefined {
  const row = statement(connection, 'SELECT * FROM ai_assistant_runs WHERE id = ?').get(runId)
  return row ? toRun(row as RunRow) : undefined
}

/**
 * For callers that can't go on without the run: a missing one ends in NOT_FOUND, where findRun
 * answers undefined.
 */
export function requireRun(connection: Connection, runId: string): AssistantRun {
  const run = findRun(connection, runId)
  if (!run) throw new AppIpcError('NOT_FOUND', 'Assistant run does not exist.')
  return run
}

/**
 * One row is enough, because createRun adds no run beside a live one. Undefined means that the
 * conversation is free for a new run.
 */
export function findLiveRun(connection: Connection, sessionId: string): AssistantRun | undefined {
  const row = connection
    .prepare("SELECT * FROM ai_assistant_runs WHERE session_id = ? AND status IN ('running', 'waiting_user')")
    .get(sessionId)
  return row ? toRun(row as RunRow) : undefined
}

/**
 * Takes the highest turn number whatever the status, so the answer may be a run that has ended.
 * Null when the conversation has no run yet.
 */
export const findLatestRunId = (connection: Connection, sessionId: string): string | null =>
  (connection
    .prepare('SELECT id FROM ai_assistant_runs WHERE session_id = ? ORDER BY turn_sequence DESC LIMIT 1')
    .pluck()
    .get(sessionId) as string | undefined) ?? null

/** The run that followed in the same conversation. */
export function findNextRun(
  connection: Connection,
  { sessionId, turnSequence }: AssistantRun,
): AssistantRun | undefined {
  // Looks for the nearest higher number rather than for turnSequence + 1, so a gap does no harm:
  // after turn 2 it finds turn 4 if there is no 3.
  const row = connection
    .prepare(
      `SELECT * FROM ai_assistant_runs WHERE session_id = ? AND turn_sequence > ? ORDER BY turn_sequence LIMIT 1`,
    )
    .get(sessionId, turnSequence)
  return row ? toRun(row as RunRow) : undefined
}

interface RunTransition {
  runId: string
  to: AssistantRunStatus
  waitingInteractionKind?: InteractionKind
  errorCode?: string | null
  errorMessage?: string | null
}

/** Moves a run on. An end must stand in its journal first, so that journal and status can't disagree. */
export function transitionRunRow(
  connection: Connection,
  input: RunTransition,
  now: number = systemEnv.now(),
): AssistantRun {
  const { runId, to, waitingInteractionKind } = input
  const run = requireRun(connection, runId)
  // An end is final, and a running run can't be started again. A move from waiting_user to
  // waiting_user passes, which lets the kind of interaction change and the notification catch up
  // with the cards now open.
  if (isTerminalRunStatus(run.status) || (run.status === to && to === 'running'))
    throw new Error(`A run that is ${run.status} cannot become ${to}.`)
  if (to === 'waiting_user' && !waitingInteractionKind)
    throw new Error('A waiting_user transition requires a pending interaction kind.')
  // Events of an end bear the name of the status: a move to 'cancelled' needs an event of type
  // 'cancelled' for this run, and one of type 'error' won't do.
  const hasEnd = statement(
    connection,
    'SELECT 1 FROM ai_assistant_run_events WHERE run_id = ? AND event_type = ?',
  )
  if (isTerminalRunStatus(to) && !hasEnd.get(runId, to))
    throw new Error(`A ${to} transition requires a committed terminal event.`)
  // An error code or message that is null or left out keeps the one already stored, so this call
  // can replace an error but not clear it.
  statement(
    connection,
    `UPDATE ai_assistant_runs
     SET status = ?, waiting_interaction_kind = ?, error_code = ?, error_message = ?, finished_at = ?,
         updated_at = ?
     WHERE id = ?`,
  ).run(
    to,
    to === 'waiting_user' ? waitingInteractionKind : null,
    input.errorCode ?? run.errorCode,
    input.errorMessage ?? run.errorMessage,
    isTerminalRunStatus(to) ? now : run.finishedAt,
    now,
    runId,
  )
  // Has to follow the update, because it reads status and error code from the row and not from the
  // input.
  projectAssistantNotification(connection, runId, now)
  return requireRun(connection, runId)
}

/** A number for the next request to the model. It is spent for good, whatever becomes of the request. */
export function allocateRunStepSequence(connection: Connection, runId: string): number {
  // Raising and reading are one statement, so two calls can't be given the same number: a row at 4
  // is stored as 5 and answers 5. An unknown run answers 0 and raises no error.
  const row = statement(
    connection,
    `UPDATE ai_assistant_runs SET last_step_sequence = last_step_sequence + 1 WHERE id = ?
     RETURNING last_step_sequence AS step`,
  ).get(runId) as { step: number } | undefined
  return row?.step ?? 0
}

/** The run that a conversation ended with, once the author has seen it, marks all before it as seen, too. */
export function markSessionSeen(connection: Connection, sessionId: string, terminalRunId: string): void {
  const run = findRun(connection, terminalRunId)
  // A run that is missing, belongs to another conversation or hasn't ended is passed over in
  // silence.
  if (run?.sessionId !== sessionId || !isTerminalRunStatus(run.status)) return
  // One id is enough for all the turns before it: summaries compare turn numbers with that of this
  // run.
  connection
    .prepare('UPDATE ai_assistant_sessions SET last_seen_terminal_run_id = ? WHERE id = ?')
    .run(terminalRunId, sessionId)
  // The key must be built just as projectAssistantNotification builds it, or the notification
  // isn't found.
  readNotificationOf(connection, `assistant:${terminalRunId}`, systemEnv.now())
}

interface RunRow {
  id: string
  session_id: string
  role: RunRole
  turn_sequence: number
  status: AssistantRunStatus
  provider_id: string
  model_id: string
  api_mode: AssistantApiMode
  user_message_id: string | null
  waiting_interaction_kind: InteractionKind | null
  last_event_sequence: number
  error_code: string | null
  error_message: string | null
  input_tokens: number | null
  output_tokens: number | null
  cached_input_tokens: number | null
  tool_bundle_hash: string | null
  started_at: number
  updated_at: number
  finished_at: number | null
}

/**
 * Rows come from SELECT *, and what isn't named here is dropped. A new column therefore has to be
 * added to RunRow, to AssistantRun and to this mapping.
 */
function toRun(row: RunRow): AssistantRun {
  return {
    id: row.id,
    sessionId: row.session_id,
    role: row.role,
    turnSequence: row.turn_sequence,
    status: row.status,
    providerId: row.provider_id,
    modelId: row.model_id,
    apiMode: row.api_mode,
    userMessageId: row.user_message_id,
    waitingInteractionKind: row.waiting_interaction_kind,
    lastEventSequence: row.last_event_sequence,
    errorCode: row.error_code,
    errorMessage: row.error_message,
    inputTokens: row.input_tokens,
    outputTokens: row.output_tokens,
    cachedInputTokens: row.cached_input_tokens,
    toolBundleHash: row.tool_bundle_hash,
    startedAt: row.started_at,
    updatedAt: row.updated_at,
    finishedAt: row.finished_at,
  }
}
