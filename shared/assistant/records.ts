import type { AssistantImageReference } from '../media/assistant-image.ts'
import type { CustomEventName } from './custom-events.ts'
import { COMPOSER_SEGMENTS_PART_TYPE, type ComposerSegment } from './references.ts'

export type AssistantApiMode = 'chat_completions' | 'responses'
export type AssistantScope = { scopeType: 'global' } | { scopeType: 'project'; projectId: string }

/** One conversation between the author and the assistant. */
export interface AiAssistantSession {
  id: string
  scopeType: 'global' | 'project'
  projectId: string | null
  /** The novel that it has made, and works on. */
  madeProjectId?: string
  title: string
  titleProvenance: 'provisional' | 'generated' | 'manual'
  titleGenerationAttempts: number
  /** What the model is told instead of the older messages, once a long conversation was summarised. */
  latestSummary: string | null
  /** How the latest text in it begins. */
  lastWords: string | null
  /** No request was measured since that summary. */
  contextUsagePending: boolean
  latestMarkerMessageId: string | null
  summaryCoversUntilMessageId: string | null
  createdAt: number
  updatedAt: number
  pinnedAt: number | null
  modelProviderId: string | null
  modelId: string | null
}

export interface AiAssistantSessionGroup {
  groupType: 'project' | 'global'
  projectId: string | null
  /** Also of a novel that was deleted; null outside of novels. */
  projectTitle: string | null
  sessions: AiAssistantSession[]
}

const LIVE_RUN_STATUSES = ['running', 'waiting_user'] as const
const TERMINAL_RUN_STATUSES = ['completed', 'error', 'cancelled', 'interrupted'] as const
export type TerminalRunStatus = (typeof TERMINAL_RUN_STATUSES)[number]
export type AssistantRunStatus = (typeof LIVE_RUN_STATUSES)[number] | TerminalRunStatus
export type InteractionKind = 'approval' | 'ask'

export const isTerminalRunStatus = (status: string): status is TerminalRunStatus =>
  (TERMINAL_RUN_STATUSES as readonly string[]).includes(status)

/** The latest run of a conversation, as lists and badges show it. */
export interface AssistantRunSummary {
  runId: string
  sessionId: string
  status: AssistantRunStatus
  waitingInteractionKind: InteractionKind | null
  /** A run that failed before its first word leaves no message; its reason stands here. */
  errorCode: string | null
  canContinue: boolean
  networkWaiting: boolean
  compacting: boolean
  /** A page whose last event is older reads the journal from there on. */
  lastEventSequence: number
  lastUsage: RunUsage | null
  unseen: boolean
  /** Helpers that the assistant has sent out go on; `asking`: one of them waits for an answer. */
  helpers?: 'working' | 'asking'
  /** A book is being taken apart: long words of the author's may be a passage of it, which no disk may have. */
  readsBook: boolean
  startedAt: number
  finishedAt: number | null
  updatedAt: number
}

export interface RunUsage {
  inputTokens: number
  outputTokens: number
  requestInputTokens?: number
  requestOutputTokens?: number
  requestCachedInputTokens?: number
}

/** One event of a run's journal. Sequences grow and have gaps: a newer snapshot replaces the older one. */
export interface AssistantRunEvent {
  runId: string
  sessionId: string
  sequence: number
  eventType: string
  payload: Record<string, unknown>
  createdAt: number
}

/**
 * What pages are sent while a run lives. Everything that the run has said or done comes as the stored event, in the
 * form in which it is read again later; the only other thing is news of a tool, which nobody stores.
 */
export type AssistantStreamEvent =
  | { type: 'journal'; event: AssistantRunEvent }
  | { type: 'news'; name: CustomEventName; value: unknown }

export type PushedEvent = AssistantStreamEvent & {
  runId: string
  sessionId: string
  sequence?: number
}

export interface CommandInvocation {
  slug: string
  skillId: string
  displayName: string
  description: string
}

export type AssistantMessagePart =
  | { type: 'text'; content: string }
  | {
      type: 'image'
      source: { type: 'url'; value: string; mimeType: string }
      assistantImage: AssistantImageReference
    }
  | { type: typeof COMPOSER_SEGMENTS_PART_TYPE; segments: ComposerSegment[] }

/** A stored message. What an answer did besides its text is drawn from the journal of its run. */
export interface AssistantMessage {
  id: string
  role: 'user' | 'assistant'
  parts: AssistantMessagePart[]
  runId?: string
  createdAt: number
  commandInvocation?: CommandInvocation
}

/** Something that a tool has written, and that its card opens. */
export interface ToolArtifactRef {
  kind:
    | 'chapter'
    | 'project'
    | 'project-skills'
    | 'project-rules'
    | 'project-synopsis'
    | 'brief'
    | 'skill'
    | 'asset'
    | 'project-relations'
    | 'plotline'
    | 'outline'
    | 'plan'
    | 'template'
    | 'report'
    | 'subagent'
  id: string
  title: string
  /** The viewer, where that is another one than the kind says. */
  openTarget?: ToolArtifactRef['kind']
  projectId?: string
  assetType?: string
  version?: string | number
}
