import type { AssistantRunEvent } from '../../../shared/assistant/index.ts'
import { RUN_EVENTS, type RunEventPayload, type RunEventType } from '../../../shared/assistant/run-events.ts'
import { parsedRecord } from '../../../shared/json.ts'
import {
  type Connection,
  type LocalDatabase,
  statement,
  systemEnv,
  type WriteClass,
} from '../../runtime/index.ts'
import { placeText, readEarlierEvent } from './earlier/journal.ts'
import { recordPorts } from './ports.ts'

/**
 * The journal of runs. Whatever a page shows of a run stands here first: an event is published only after the write
 * that stored it.
 */
export type NewRunEvent = {
  [Type in RunEventType]: {
    runId: string
    eventType: Type
    payload: RunEventPayload<Type>
    /** Goes to the pages with the event, and is not stored. */
    announced?: Record<string, unknown>
  }
}[RunEventType]

export type AppendRunEvent = (input: NewRunEvent) => AssistantRunEvent

/** One transaction about runs. What it appends reaches the pages when all of it is stored. */
export async function writeRunEvents<T>(
  database: LocalDatabase,
  task: (connection: Connection, append: AppendRunEvent) => T,
  writeClass?: WriteClass,
): Promise<T> {
  const events: AssistantRunEvent[] = []
  const result = await database.writeTransaction(
    (connection) => task(connection, appendTo(events, connection)),
    writeClass,
  )
  publishRunEvents(events)
  return result
}

/** Stores each event, and keeps it for `publishRunEvents`. */
export const appendTo =
  (events: AssistantRunEvent[], connection: Connection): AppendRunEvent =>
  (input) => {
    const event = appendRunEventRow(connection, input)
    events.push(event)
    return event
  }

/** Called once the write that has stored them stands. */
export function publishRunEvents(events: readonly AssistantRunEvent[]): void {
  for (const event of events) recordPorts.publishRunEvent(event)
}

/** Stores one event and answers it as the pages get it. Publishes nothing. */
export function appendRunEventRow(
  connection: Connection,
  { runId, eventType, payload, announced }: NewRunEvent,
  now: number = systemEnv.now(),
): AssistantRunEvent {
  const stored = RUN_EVENTS[eventType].payload.parse(payload)
  const run = statement(
    connection,
    `UPDATE ai_assistant_runs SET last_event_sequence = last_event_sequence + 1, updated_at = ?
     WHERE id = ? AND status IN ('running', 'waiting_user')
     RETURNING session_id AS sessionId, last_event_sequence AS sequence`,
  ).get(now, runId) as { sessionId: string; sequence: number } | undefined
  if (!run) throw new RunEndedError(runId)
  statement(
    connection,
    `INSERT INTO ai_assistant_run_events (run_id, sequence, event_type, payload_json, created_at)
     VALUES (?, ?, ?, ?, ?)`,
  ).run(runId, run.sequence, eventType, JSON.stringify(stored), now)
  return { runId, ...run, eventType, payload: { ...stored, ...announced }, createdAt: now }
}

/** Nothing is written behind the end of a run, and nothing of a deleted one. */
export class RunEndedError extends Error {
  override name = 'RunEndedError'
  constructor(runId: string) {
    super(`The run ${runId} has ended.`)
  }
}

interface EventRow {
  sequence: number
  eventType: string
  payloadJson: string
  createdAt: number
  sessionId: string
}

/** Everything after a sequence, as it was published. */
export function listRunEvents(connection: Connection, runId: string, afterSequence = 0): AssistantRunEvent[] {
  const rows = statement(
    connection,
    `SELECT e.sequence, e.event_type AS eventType, e.payload_json AS payloadJson, e.created_at AS createdAt,
       r.session_id AS sessionId
     FROM ai_assistant_run_events e JOIN ai_assistant_runs r ON r.id = e.run_id
     WHERE e.run_id = ? AND e.sequence > ? ORDER BY e.sequence`,
  ).all(runId, afterSequence) as EventRow[]
  return rows
    .map(({ payloadJson, eventType, ...row }) => ({
      runId,
      ...row,
      ...readEarlierEvent({ eventType, payload: parsedRecord(payloadJson) }),
    }))
    .map(placeText)
}

/** What a run has said so far, by the requests that it came from; in each the latest text of every segment. */
export function readJournalTexts(
  connection: Connection,
  runId: string,
  { sinceSequence = 0 } = {},
): Map<number, string> {
  const segments = new Map<unknown, { stepSequence: number; text: string }>()
  const rows = statement(
    connection,
    `SELECT payload_json FROM ai_assistant_run_events
     WHERE run_id = ? AND event_type = 'text_snapshot' AND sequence > ? ORDER BY sequence`,
  )
  for (const json of rows.pluck().all(runId, sinceSequence) as string[]) {
    const { segmentId, text, stepSequence } = parsedRecord(json)
    segments.set(segmentId, { stepSequence: Number(stepSequence ?? 0), text: String(text) })
  }
  const texts = new Map<number, string>()
  for (const { stepSequence, text } of segments.values())
    if (text) texts.set(stepSequence, (texts.get(stepSequence) ?? '') + text)
  return texts
}
