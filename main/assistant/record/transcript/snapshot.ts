import {
  type AssistantRunStatus,
  type InteractionKind,
  isTerminalRunStatus,
  type ToolEffectClass,
} from '../../../../shared/assistant/index.ts'
import { type Connection, registerAccountCache, statement } from '../../../runtime/index.ts'
import { parsedRecord } from '../journal.ts'
import { readUnspokenTexts } from '../messages.ts'
import { type ExecutionOutcome, isSettled, type ToolLifecycle } from '../tool-instances.ts'

/**
 * What a model is told of a conversation's past, read from stored rows alone: after a restart it is the same to the
 * byte, and the provider's cache holds.
 */
export interface TranscriptSnapshot {
  sessionId: string
  /** In the order in which they were said. */
  parts: SnapshotPart[]
  /** In the order of their turns. */
  runs: SnapshotRun[]
  /** Calls whose write is known to have happened. */
  receiptInstanceIds: ReadonlySet<string>
  /** What live runs have said and no part holds yet. */
  pendingTexts: readonly { runId: string; stepSequence: number; text: string }[]
}

export interface SnapshotRun {
  id: string
  status: AssistantRunStatus
  turnSequence: number
  userMessageId: string | null
}

/** One row of a message. What only tool calls have is null in all others. */
export interface SnapshotPart {
  id: string
  messageId: string
  runId: string | null
  ordinal: number
  stepSequence: number
  role: 'user' | 'assistant'
  kind: string
  toolName: string | null
  providerCallId: string | null
  lifecycleStatus: ToolLifecycle | null
  effectClass: ToolEffectClass | null
  executionOutcome: ExecutionOutcome | null
  interactionKind: InteractionKind | null
  interaction: Record<string, unknown>
  payload: Record<string, unknown>
  providerPayloadJson: string | null
  providerIdentityJson: string | null
}

type PartRow = Omit<SnapshotPart, 'payload' | 'interaction'> &
  Record<'payloadJson' | 'interactionJson', string | null>

/**
 * Reads a conversation again and again while a run of it works. What was settled before can't change any more and is read
 * once: the fiftieth request of a run is made as quickly as the fifth.
 */
export function createTranscriptReader(sessionId: string): (connection: Connection) => TranscriptSnapshot {
  let settled: SnapshotPart[] | undefined
  return (connection) => {
    settled ??= readBefore(connection, sessionId)
    const snapshot = loadTranscriptSnapshot(connection, sessionId, { after: settled.at(-1)?.ordinal })
    const parts = [...settled, ...snapshot.parts]
    const firstOpen = parts.findIndex(
      ({ kind, lifecycleStatus }) => kind === 'tool' && !isSettled({ lifecycleStatus: lifecycleStatus! }),
    )
    settled = firstOpen < 0 ? parts : parts.slice(0, firstOpen)
    keepForNextRun(snapshot, settled)
    return { ...snapshot, parts }
  }
}

/** What ended runs have left, for the next message of the same conversation. Closed runs never change. */
const ended = new Map<string, readonly SnapshotPart[]>()
const KEPT_CONVERSATIONS = 3
registerAccountCache(() => ended.clear())

function keepForNextRun({ sessionId, runs }: TranscriptSnapshot, settled: readonly SnapshotPart[]): void {
  const live = new Set(runs.flatMap(({ id, status }) => (isTerminalRunStatus(status) ? [] : id)))
  const firstLive = settled.findIndex(({ runId }) => runId !== null && live.has(runId))
  ended.delete(sessionId)
  ended.set(sessionId, firstLive < 0 ? settled : settled.slice(0, firstLive))
  for (const oldest of [...ended.keys()].slice(0, -KEPT_CONVERSATIONS)) ended.delete(oldest)
}

/** Nothing, when a message was taken back since. */
function readBefore(connection: Connection, sessionId: string): SnapshotPart[] {
  const parts = ended.get(sessionId) ?? []
  const last = parts.at(-1)
  if (!last) return []
  const stored = statement(
    connection,
    `SELECT count(*) AS count, max(CASE ordinal WHEN @ordinal THEN id END) AS lastId
     FROM ai_assistant_message_parts WHERE session_id = @sessionId AND ordinal <= @ordinal`,
  ).get({ sessionId, ordinal: last.ordinal }) as { count: number; lastId: string | null }
  return stored.count === parts.length && stored.lastId === last.id ? [...parts] : []
}

/** Everything about a conversation, or about one of its runs. */
export function loadTranscriptSnapshot(
  connection: Connection,
  sessionId: string,
  { runId = null, after = 0 }: { runId?: string | null; after?: number } = {},
): TranscriptSnapshot {
  const which = { sessionId, runId, after }
  const parts = statement(
    connection,
    `SELECT p.id, p.message_id AS messageId, p.run_id AS runId, p.ordinal, p.step_sequence AS stepSequence,
       m.role, p.kind, p.tool_name AS toolName, p.provider_call_id AS providerCallId,
       p.lifecycle_status AS lifecycleStatus, p.effect_class AS effectClass,
       p.execution_outcome AS executionOutcome, p.interaction_kind AS interactionKind,
       p.interaction_json AS interactionJson, p.payload_json AS payloadJson,
       p.provider_payload_json AS providerPayloadJson, p.provider_identity_json AS providerIdentityJson
     FROM ai_assistant_message_parts p JOIN ai_assistant_messages m ON m.id = p.message_id
     WHERE p.session_id = @sessionId AND p.ordinal > @after AND (@runId IS NULL OR p.run_id = @runId)
     ORDER BY p.ordinal`,
  ).all(which) as PartRow[]
  const runs = statement(
    connection,
    `SELECT id, status, turn_sequence AS turnSequence, user_message_id AS userMessageId FROM ai_assistant_runs
     WHERE session_id = @sessionId AND (@runId IS NULL OR id = @runId)
     ORDER BY turn_sequence`,
  ).all(which) as SnapshotRun[]
  const receipts = statement(
    connection,
    `SELECT tool_instance_id FROM tool_write_receipts
     WHERE run_id IN (SELECT id FROM ai_assistant_runs WHERE session_id = @sessionId)
       AND (@runId IS NULL OR run_id = @runId)`,
  )
    .pluck()
    .all(which) as string[]
  return {
    sessionId,
    parts: parts.map(({ payloadJson, interactionJson, ...part }) => ({
      ...part,
      payload: parsedRecord(payloadJson),
      interaction: parsedRecord(interactionJson),
    })),
    runs,
    receiptInstanceIds: new Set(receipts),
    pendingTexts: runs
      .filter(({ status }) => !isTerminalRunStatus(status))
      .flatMap(({ id }) =>
        readUnspokenTexts(connection, id).map(([stepSequence, text]) => ({ runId: id, stepSequence, text })),
      ),
  }
}
