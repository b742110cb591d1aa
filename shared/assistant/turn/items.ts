import type { AskAnswer, AskQuestion } from '../ask.ts'

export type ToolItemState =
  | 'receiving_input'
  | 'awaiting_execution'
  | 'approval_required'
  | 'running'
  | 'completed'
  | 'error'
  /** Its run ended while the tool was at work: what it did is not known. */
  | 'interrupted'
  /** Its run ended before the tool began. */
  | 'unexecuted'

interface ItemBase {
  /** The same after a reload and in every window. */
  id: string
  /** Grows through the turn: where the item began in the run's journal. */
  sequence: number
  startedAt: number
  endedAt?: number
}

export interface TextItem extends ItemBase {
  kind: 'text'
  text: string
  phase: 'provisional' | 'final'
  /** Nothing that is said later goes on with it. */
  isWhole?: true
  /** The request that went on behind a break, and what stood there before it. */
  goingOn?: { id: string; before: string }
}

export interface ReasoningItem extends ItemBase {
  kind: 'reasoning'
  text: string
}

/** The model's server was away, and the run waited for it. */
interface StatusItem extends ItemBase {
  kind: 'status'
  networkRecovery: true
}

export interface ToolItem extends ItemBase {
  kind: 'tool'
  toolCallId: string
  toolName: string
  toolInstanceId?: string
  state: ToolItemState
  /** As the model wrote them, so unfinished while it still writes. */
  argsText: string
  /** A shortened copy as JSON, or the message of a failure. */
  resultPreview: string | null
  interaction?: AssistantInteraction
}

/** What the call asks of the author. `interrupted`: the run ended before there was an answer. */
export type AssistantInteraction =
  | {
      kind: 'approval'
      interactionId: string
      toolName: string
      /** What the author decides on, as JSON: `{"target": …}`, or what the model has sent where there is none. */
      inputPreview: string
      status: 'pending' | 'answered' | 'interrupted'
      approved?: boolean
      /** What the author gave for a refusal. */
      reason?: string
    }
  | {
      kind: 'ask'
      interactionId: string
      questions: AskQuestion[]
      status: 'pending' | 'answered' | 'interrupted'
      answers?: AskAnswer[]
    }

/** One thing that an answer has said or done, in the order of the answer. */
export type AssistantTurnItem = TextItem | ReasoningItem | StatusItem | ToolItem
