import type { TerminalRunStatus } from '../../../shared/assistant/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { parsedRecord, readJournalText } from './journal.ts'

/**
 * What a model is told of a conversation's past, read from stored rows alone: after a restart it is the same to the
 * byte, and the provider's cache holds.
 */
export interface TranscriptSnapshot {
  sessionId: string
  parts: SnapshotPart[]
  /** What runs that have not ended have said so far. */
  pendingTextByRun: ReadonlyMap<string, string>
}

export interface SnapshotPart {
  id: string
  messageId: string
  runId: string | null
  ordinal: number
  stepSequence: number
  role: 'user' | 'assistant'
  kind: string
  payload: Record<string, unknown>
}

export type TranscriptItem = {
  kind: 'text'
  role: 'user' | 'assistant'
  text: string
  messageId: string | null
  runId: string | null
  ordinal: number
  /** The run ended before its answer did. */
  incompleteTerminalKind?: TerminalRunStatus
}

export function loadTranscriptSnapshot(connection: Connection, sessionId: string): TranscriptSnapshot {
  const rows = connection
    .prepare(
      `SELECT p.id, p.message_id AS messageId, p.run_id AS runId, p.ordinal, p.step_sequence AS stepSequence,
         m.role, p.kind, p.payload_json AS payloadJson
       FROM ai_assistant_message_parts p JOIN ai_assistant_messages m ON m.id = p.message_id
       WHERE p.session_id = ? ORDER BY p.ordinal`,
    )
    .all(sessionId) as (Omit<SnapshotPart, 'payload'> & { payloadJson: string })[]
  const live = connection
    .prepare(
      "SELECT id FROM ai_assistant_runs WHERE session_id = ? AND status IN ('running', 'waiting_user')",
    )
    .pluck()
    .all(sessionId) as string[]
  return {
    sessionId,
    parts: rows.map(({ payloadJson, ...part }) => ({ ...part, payload: parsedRecord(payloadJson) })),
    pendingTextByRun: new Map(live.map((runId) => [runId, readJournalText(connection, runId)])),
  }
}

/** The past in the order in which it was said. */
export function compileTranscript({ parts, pendingTextByRun }: TranscriptSnapshot): TranscriptItem[] {
  const said = parts
    .filter(({ kind }) => kind === 'text')
    .map(({ role, payload, messageId, runId, ordinal }): TranscriptItem => {
      const { text, referenceContext, terminalKind } = payload
      const isIncomplete = typeof terminalKind === 'string' && terminalKind !== 'completed'
      return {
        kind: 'text',
        role,
        text: [text, referenceContext].filter((piece) => typeof piece === 'string' && piece).join('\n\n'),
        messageId,
        runId,
        ordinal,
        ...(isIncomplete && { incompleteTerminalKind: terminalKind as TerminalRunStatus }),
      }
    })
  const saying = [...pendingTextByRun].map(([runId, text]): TranscriptItem => {
    return { kind: 'text', role: 'assistant', text, messageId: null, runId, ordinal: Number.MAX_SAFE_INTEGER }
  })
  return [...said, ...saying].filter(({ text }) => text)
}
