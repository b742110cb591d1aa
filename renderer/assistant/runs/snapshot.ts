import type {
  AssistantMessage,
  AssistantRunStatus,
  AssistantRunSummary,
  InteractionKind,
} from '../../../shared/assistant/index.ts'
import type { AssistantTurn, AssistantTurnItem } from '../../../shared/assistant/turn/index.ts'

/** All that a page knows of one conversation. What has not changed is the same object as in the snapshot before. */
export interface AgentRunSnapshot {
  sessionId: string
  /** Whether the stored messages are there. After a failure they can be asked for again with `ensureSession`. */
  reading: 'loading' | 'ready' | 'failed'
  messages: readonly AssistantMessage[]
  /** There are messages before the first of these. */
  hasOlder: boolean
  /** What each run has said and done, the live one too. */
  turns: ReadonlyMap<string, AssistantTurn>
  /** The latest run. */
  runId: string | null
  /** The latest run that was begun on this page; other windows show it as well. */
  ownRunId: string | null
  status: AssistantRunStatus | null
  /** A message is being sent, or its run lives. */
  isLoading: boolean
  waitingInteractionKind: InteractionKind | null
  startedAt: number | null
  canContinue: boolean
  networkWaiting: boolean
  /** The author has not seen how the latest run ended. */
  unseen: boolean
}

/** For "no conversation": its identity never changes. */
export const NO_SESSION_SNAPSHOT: AgentRunSnapshot = emptySnapshot('')

export function emptySnapshot(sessionId: string): AgentRunSnapshot {
  return {
    sessionId,
    reading: 'loading',
    messages: [],
    hasOlder: false,
    turns: new Map(),
    runId: null,
    ownRunId: null,
    status: null,
    isLoading: false,
    waitingInteractionKind: null,
    startedAt: null,
    canContinue: false,
    networkWaiting: false,
    unseen: false,
  }
}

function waitingKind(items: readonly AssistantTurnItem[]): InteractionKind | null {
  const waiting = items.find((item) => item.kind === 'tool' && item.interaction?.status === 'pending')
  return waiting?.kind === 'tool' ? (waiting.interaction?.kind ?? null) : null
}

/** How the latest run stands. Its own events know it first; the summary speaks for a run that nobody here follows. */
export function runState(
  turn: AssistantTurn | undefined,
  summary: AssistantRunSummary | undefined,
  isSending: boolean,
): Pick<
  AgentRunSnapshot,
  | 'status'
  | 'isLoading'
  | 'waitingInteractionKind'
  | 'startedAt'
  | 'canContinue'
  | 'networkWaiting'
  | 'unseen'
> {
  const waiting = turn && !turn.end ? waitingKind(turn.items) : null
  const told =
    turn?.end?.status ?? (turn ? (waiting ? 'waiting_user' : 'running') : (summary?.status ?? null))
  const status = isSending ? 'running' : told
  return {
    status,
    isLoading: status === 'running' || status === 'waiting_user',
    waitingInteractionKind: isSending ? null : waiting,
    startedAt: isSending ? null : (summary?.startedAt ?? turn?.startedAt ?? null),
    canContinue: status === 'interrupted' && summary?.canContinue === true,
    networkWaiting: status === 'running' && turn?.retryWait?.reason === 'network_unavailable',
    unseen: turn?.end !== undefined && turn.end !== null && summary?.unseen === true,
  }
}
