import type { TerminalRunStatus } from '../assistant/index.ts'
import type { RunErrorCode } from '../assistant/run-errors.ts'

/** `waiting_parent`: it has asked the assistant that sent it out, and goes on with the answer. */
export type SubagentStatus = 'running' | 'waiting_parent' | TerminalRunStatus

/** One that an assistant has sent out, as lists show it. */
export interface SubagentSummary {
  id: string
  /** Null: the assistant gave it no name. */
  label: string | null
  status: SubagentStatus
  /** What came of its task; null while it is at work. */
  deliveryStatus: DeliveryStatus | null
  /** A conversation like any other, which no list shows. */
  childSessionId: string
  childRunId: string | null
  /** Which has sent it out, or sent it back to its task last. */
  parentRunId: string
  resultPreview: string | null
  /** Why it has failed. */
  errorCode: RunErrorCode | null
  /** What the provider or the model has said itself about that. */
  errorQuote: string | null
  /** It was cut short when its assistant had answered already: nobody goes on with that answer, and so with it. */
  isLeftBehind: boolean
  createdAt: number
  /** Of its latest run. */
  startedAt: number
}

export type DeliveryStatus = 'complete' | 'partial' | 'blocked' | Exclude<TerminalRunStatus, 'completed'>

/** What it was told, and what both sides have written to each other. Its work stands in its own conversation. */
export interface SubagentConversation extends SubagentSummary {
  parentSessionId: string
  instructions: string
  messages: SubagentMessage[]
}

export interface SubagentMessage {
  eventId: string
  kind: 'message' | 'question' | 'reply'
  content: string
  fromParent: boolean
  createdAt: number
  /** `closed`: the helper ended before anybody read it. */
  state: 'sent' | 'read' | 'closed'
}

export interface SubagentRequests {
  /** The latest comes first. */
  aiAssistantSubagentsList: { input: { parentSessionId: string }; result: SubagentSummary[] }
  /** Null once it is gone. */
  aiAssistantSubagentConversation: { input: { subagentId: string }; result: SubagentConversation | null }
}
