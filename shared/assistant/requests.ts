import type {
  AiAssistantSession,
  AiAssistantSessionGroup,
  AssistantMessage,
  AssistantRunEvent,
  AssistantRunSummary,
  AssistantScope,
  CommandInvocation,
  TerminalRunStatus,
} from './records.ts'
import type { AiAgentTaskReference, ComposerSegment } from './references.ts'

export interface ModelChoice {
  providerId: string
  modelId: string
}

/** A message of the author's. The page makes its id: the same one sent again answers with the run that exists. */
export interface AuthoredTurn {
  sessionId: string
  userMessageId: string
  content: string
  language?: string
  model?: ModelChoice
  /** An earlier message that this one takes the place of, with all that followed it. */
  replaceMessageId?: string
  imageIds?: string[]
  references?: AiAgentTaskReference[]
  enabledSkillNames?: string[]
  composerSegments?: ComposerSegment[]
}

export interface CreatedRun {
  runId: string
  taskId: string
  commandInvocation: CommandInvocation | null
  /** What is left of the conversation after a replacement. */
  retainedMessages?: AssistantMessage[]
}

export interface RunIdentity {
  sessionId: string
  runId: string
}

/** Any window may answer. The first answer counts; the last one of a run lets it go on. */
export type RunDecisionOutcome =
  | { outcome: 'recorded' | 'already_recorded' }
  | { outcome: 'recorded_waiting'; pendingInteractions: number }
  | { outcome: 'run_terminal'; runStatus: TerminalRunStatus }

export interface HydratedChat {
  messages: AssistantMessage[]
  activeRun: { runId: string } | null
}

export interface AssistantRequests {
  aiAssistantCreateSession: {
    input: AssistantScope & { id?: string; title?: string; language?: string }
    result: AiAssistantSession
  }
  aiAssistantListSessions: { input: AssistantScope; result: AiAssistantSession[] }
  aiAssistantListSessionGroups: { input: void; result: AiAssistantSessionGroup[] }
  aiAssistantSetSessionPinned: { input: { sessionId: string; pinned: boolean }; result: AiAssistantSession }
  aiAssistantSessionMarkSeen: { input: RunIdentity; result: { ok: true } }
  aiAssistantRunCreate: { input: AuthoredTurn; result: CreatedRun }
  /** Sees to it that a run is driven; whoever listens has subscribed before. */
  aiAssistantStart: { input: RunIdentity; result: { started: true } }
  aiAssistantRunStop: { input: { sessionId: string; runId?: string }; result: { stopped: boolean } }
  aiAssistantRunJoin: { input: RunIdentity & { afterSequence?: number }; result: AssistantRunEvent[] }
  aiAssistantRunSummariesList: { input: void; result: AssistantRunSummary[] }
  aiAssistantListMessages: { input: { sessionId: string }; result: AssistantMessage[] }
  /** The last turns of a conversation, or those before a message of it. */
  aiAssistantChatHydrate: { input: { threadId: string; before?: string }; result: HydratedChat }
}
