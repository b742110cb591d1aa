import { transcode } from 'node:buffer'
import { setImmediate as nextTurn } from 'node:timers/promises'
import {
  type AssistantRunStatus,
  type InteractionKind,
  isTerminalRunStatus,
} from '../../../../shared/assistant/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import {
  type Connection,
  type LocalDatabase,
  registerAccountCache,
  statement,
} from '../../../runtime/index.ts'
import { readUnspokenTexts } from '../messages.ts'
import { type RealValues, recordPorts } from '../ports.ts'
import {
  type ExecutionOutcome,
  isSettled,
  type StoredEffectClass,
  type ToolLifecycle,
} from '../tool-calls/tool-instances.ts'
import { type CompactionCheckpoint, readLatestCompactionCheckpoint } from './checkpoints.ts'

/**
 * What a model is told of a conversation's past, read from stored rows alone: after a restart it is the same to the
 * byte, and the provider's cache holds.
 */
export interface TranscriptSnapshot {
  sessionId: string
  /** What stands for the older parts, which then are not among these. */
  checkpoint: CompactionCheckpoint | null
  /** In the order in which they were said. */
  parts: SnapshotPart[]
  /** In the order of their turns. */
  runs: SnapshotRun[]
  /** Calls whose write is known to have happened. */
  receiptInstanceIds: ReadonlySet<string>
  /** What lies in memory alone, by the parts that something else is stored in. */
  realValues?: ReadonlyMap<string, RealValues>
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
  effectClass: StoredEffectClass | null
  executionOutcome: ExecutionOutcome | null
  interactionKind: InteractionKind | null
  interaction: Record<string, unknown>
  payload: Record<string, unknown>
  providerPayloadJson: string | null
  providerIdentityJson: string | null
}

/** In the order of the columns: most of the time that a long past took went into the making of its rows. */
type PartRow = [
  id: string,
  messageId: string,
  runId: string | null,
  ordinal: number,
  stepSequence: number,
  role: SnapshotPart['role'],
  kind: string,
  toolName: string | null,
  providerCallId: string | null,
  lifecycleStatus: ToolLifecycle | null,
  effectClass: StoredEffectClass | null,
  executionOutcome: ExecutionOutcome | null,
  interactionKind: InteractionKind | null,
  interactionJson: string | null,
  payloadBytes: Uint8Array,
  providerPayloadJson: string | null,
  providerIdentityJson: string | null,
]

export type TranscriptReader = (connection: Connection) => TranscriptSnapshot

/**
 * Reads a conversation again and again while a run of it works. What was settled before can't change any more and is read
 * once: the fiftieth request of a run is made as quickly as the fifth.
 */
export function createTranscriptReader(
  sessionId: string,
): (connection: Connection, until?: number) => TranscriptSnapshot {
  let settled: SnapshotPart[] | undefined
  let checkpointId: string | undefined
  return (connection, until = Number.MAX_SAFE_INTEGER) => {
    const checkpoint = readLatestCompactionCheckpoint(connection, sessionId)
    if (settled && checkpoint?.id !== checkpointId) settled = []
    checkpointId = checkpoint?.id
    settled ??= readBefore(connection, sessionId, checkpoint)
    const after = settled.at(-1)?.ordinal
    let snapshot = loadTranscriptSnapshot(connection, sessionId, { after, until })
    if (after !== undefined && correctsUnseen(snapshot.parts, settled)) {
      settled = []
      snapshot = loadTranscriptSnapshot(connection, sessionId, { until })
    }
    const parts = [...settled, ...snapshot.parts]
    const firstOpen = snapshot.parts.findIndex(
      ({ kind, lifecycleStatus }) => kind === 'tool' && !isSettled({ lifecycleStatus: lifecycleStatus! }),
    )
    settled = firstOpen < 0 ? parts : parts.slice(0, settled.length + firstOpen)
    if (until === Number.MAX_SAFE_INTEGER) keepForNextRun(snapshot, settled)
    return { ...snapshot, parts }
  }
}

const BYTES_AT_ONCE = 2 ** 19

/** Such a reader that has read a long past already, in pieces, so that nothing else waits for it. */
export async function openTranscript(database: LocalDatabase, sessionId: string): Promise<TranscriptReader> {
  const read = createTranscriptReader(sessionId)
  const ends = database.read((db) => {
    const checkpoint = readLatestCompactionCheckpoint(db, sessionId)
    const known = readBefore(db, sessionId, checkpoint).at(-1)?.ordinal ?? 0
    const after = Math.max(known, checkpoint?.coversThroughOrdinal ?? 0)
    return statement(
      db,
      `SELECT max(ordinal) FROM (
         SELECT ordinal, sum(octet_length(payload_json)) OVER (ORDER BY ordinal) / ${BYTES_AT_ONCE} AS piece
         FROM ai_assistant_message_parts WHERE session_id = @sessionId AND ordinal > @after)
       GROUP BY piece ORDER BY piece`,
    )
      .pluck()
      .all({ sessionId, after }) as number[]
  })
  // The last piece is read with whatever comes meanwhile.
  for (const end of ends.slice(0, -1)) {
    database.read((db) => read(db, end))
    await nextTurn()
  }
  return (db) => read(db)
}

/** What came of a call late brings the call back that a summary stood for. */
function correctsUnseen(news: readonly SnapshotPart[], seen: readonly SnapshotPart[]): boolean {
  const corrected = news.filter(({ kind }) => kind === 'late_correction')
  return corrected.some(({ payload }) => ![...seen, ...news].some(({ id }) => id === payload.instanceId))
}

interface EndedParts {
  checkpointId: string | undefined
  parts: readonly SnapshotPart[]
}

/** What ended runs have left, for the next message of the same conversation. Closed runs never change. */
const ended = new Map<string, EndedParts>()
const KEPT_CONVERSATIONS = 3
registerAccountCache(() => ended.clear())

function keepForNextRun(
  { sessionId, runs, checkpoint }: TranscriptSnapshot,
  settled: readonly SnapshotPart[],
): void {
  const live = new Set(runs.flatMap(({ id, status }) => (isTerminalRunStatus(status) ? [] : id)))
  const firstLive = settled.findIndex(({ runId }) => runId !== null && live.has(runId))
  // What stayed beside a summary is only ever read as a whole.
  const isWhole = firstLive < 0 || settled[firstLive]!.ordinal > (checkpoint?.coversThroughOrdinal ?? 0)
  const parts = isWhole ? settled.slice(0, firstLive < 0 ? undefined : firstLive) : []
  ended.delete(sessionId)
  ended.set(sessionId, { checkpointId: checkpoint?.id, parts })
  for (const oldest of [...ended.keys()].slice(0, -KEPT_CONVERSATIONS)) ended.delete(oldest)
}

/** Nothing, when a message was taken back since, or another summary stands for a part of them. */
function readBefore(
  connection: Connection,
  sessionId: string,
  checkpoint: CompactionCheckpoint | null,
): SnapshotPart[] {
  const { checkpointId, parts = [] } = ended.get(sessionId) ?? {}
  const last = parts.at(-1)
  if (!last || checkpointId !== checkpoint?.id) return []
  const floor = checkpoint?.coversThroughOrdinal ?? 0
  const stored = statement(
    connection,
    `SELECT count(*) AS count, max(CASE ordinal WHEN @ordinal THEN id END) AS lastId
     FROM ai_assistant_message_parts WHERE session_id = @sessionId AND ordinal > @floor AND ordinal <= @ordinal`,
  ).get({ sessionId, floor, ordinal: last.ordinal }) as { count: number; lastId: string | null }
  const isWhole = stored.count === parts.filter(({ ordinal }) => ordinal > floor).length
  return isWhole && (stored.lastId === last.id || last.ordinal <= floor) ? [...parts] : []
}

/** What a model reads of a conversation; of one of its runs, everything. */
export function loadTranscriptSnapshot(
  connection: Connection,
  sessionId: string,
  {
    runId = null,
    after = 0,
    until = Number.MAX_SAFE_INTEGER,
  }: { runId?: string | null; after?: number; until?: number } = {},
): TranscriptSnapshot {
  const checkpoint = runId ? null : readLatestCompactionCheckpoint(connection, sessionId)
  const floor = checkpoint?.coversThroughOrdinal ?? 0
  const which = { sessionId, runId }
  const retained = JSON.stringify(checkpoint?.retainedPartIds ?? [])
  const parts = statement(
    connection,
    `SELECT p.id, p.message_id, p.run_id, p.ordinal, p.step_sequence, m.role, p.kind, p.tool_name,
       p.provider_call_id, p.lifecycle_status, p.effect_class, p.execution_outcome, p.interaction_kind,
       p.interaction_json, CAST(p.payload_json AS BLOB), p.provider_payload_json, p.provider_identity_json
     FROM ai_assistant_message_parts p JOIN ai_assistant_messages m ON m.id = p.message_id
     WHERE p.rowid IN (
         SELECT rowid FROM ai_assistant_message_parts
           WHERE session_id = @sessionId AND ordinal > @from AND ordinal <= @until
         UNION SELECT k.rowid FROM ai_assistant_message_parts k JOIN json_each(@kept) ON k.id = value
         UNION SELECT c.rowid FROM ai_assistant_message_parts l
           JOIN ai_assistant_message_parts c ON c.id = json_extract(l.payload_json, '$.instanceId')
           WHERE l.session_id = @sessionId AND l.ordinal > @from AND l.kind = 'late_correction' AND @after = 0)
       AND p.ordinal <= @until AND (@runId IS NULL OR p.run_id = @runId)
     ORDER BY p.ordinal`,
  )
    .raw()
    .all({ ...which, after, until, from: Math.max(after, floor), kept: after ? '[]' : retained }) as PartRow[]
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
    checkpoint,
    parts: parts.map(partOf),
    runs,
    receiptInstanceIds: new Set(receipts),
    realValues: recordPorts.realValues(sessionId),
    pendingTexts: runs
      .filter(({ status }) => !isTerminalRunStatus(status))
      .flatMap(({ id }) =>
        readUnspokenTexts(connection, id).map(([stepSequence, text]) => ({ runId: id, stepSequence, text })),
      ),
  }
}

function partOf([
  id,
  messageId,
  runId,
  ordinal,
  stepSequence,
  role,
  kind,
  toolName,
  providerCallId,
  lifecycleStatus,
  effectClass,
  executionOutcome,
  interactionKind,
  interactionJson,
  payloadBytes,
  providerPayloadJson,
  providerIdentityJson,
]: PartRow): SnapshotPart {
  return {
    id,
    messageId,
    runId,
    ordinal,
    stepSequence,
    role,
    kind,
    toolName,
    providerCallId,
    lifecycleStatus,
    effectClass,
    executionOutcome,
    interactionKind,
    interaction: parsedRecord(interactionJson),
    // The database takes several times as long to make a string of Chinese text.
    payload: parsedRecord(transcode(payloadBytes, 'utf8', 'ucs2').toString('ucs2')),
    providerPayloadJson,
    providerIdentityJson,
  }
}
