import type { AskAnswer } from './ask.ts'
import type { SavedAttachment, SessionAttachment } from './attachments.ts'
import type { PitchBriefView } from './pitch-brief.ts'
import type { ActivePlan, WritingPlan } from './plans.ts'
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
import type { ToolName } from './tools.ts'
import type { AssistantTurn } from './turn/index.ts'
import type { WorldChange } from './world-changes.ts'

export interface ModelChoice {
  providerId: string
  modelId: string
}

/** A message of the author's. The page makes its id: the same one sent again answers with the run that exists. */
export interface AuthoredTurn {
  sessionId: string
  userMessageId: string
  /** The message whose place it takes. Everything since then is taken back; what it has changed in novels stays. */
  replaceMessageId?: string
  /** May be empty beside pictures. */
  content: string
  /** Of pictures that `assistantImageImport` has stored. */
  imageIds?: string[]
  language?: string
  model?: ModelChoice
  references?: AiAgentTaskReference[]
  enabledSkillNames?: string[]
  composerSegments?: ComposerSegment[]
}

export interface CreatedRun {
  runId: string
  commandInvocation: CommandInvocation | null
}

export interface SessionCompaction {
  compacted: boolean
  /** Why not; without a reason there was too little to sum up. */
  reason?: 'failed' | 'stopped'
  /** The last message that the summary stands for. */
  coversUntilMessageId: string | null
}

/** Why an interrupted answer can't go on: the message of the request's failure. */
export type ContinueRefusal = 'REQUEST_FORMAT_CHANGED' | 'OUTCOME_UNKNOWN' | 'NOT_CONTINUABLE'

export interface RunIdentity {
  sessionId: string
  runId: string
}

/** The mode holds for one conversation, what is always allowed for all. */
export interface AgentSettings {
  /** `auto`: only what always asks reaches the author. */
  approvalMode: 'manual' | 'auto'
  /** Capabilities, as an approval card offers them. */
  alwaysAllowTools: string[]
}

interface Decision extends RunIdentity {
  /** Names one approval or question for good: a card that has had its answer decides nothing else. */
  interactionId: string
}

/** Any window may answer. The first answer counts; the last one of a run lets it go on. */
export type RunDecisionOutcome =
  | { outcome: 'recorded' | 'already_recorded' }
  | { outcome: 'recorded_waiting'; pendingInteractions: number }
  | { outcome: 'run_terminal'; runStatus: TerminalRunStatus }

/** What a call wanted to write, by itself: passages without the text around them. */
export interface ProposedText {
  before: string
  after: string
  /** Of the novel. */
  language?: string
}

/** One record of a chapter's that a call changes, in the author's words. */
export interface StoryFactChange {
  section: 'events' | 'states' | 'knowledge' | 'awareness' | 'plotlines' | 'appearing'
  before?: string
  after?: string
  /** Its author had written it otherwise than the assistant, or taken it out. */
  authored?: 'corrected' | 'removed'
}

/** A field of a template that a call changes, and where it stands there. */
export interface ChangedPart {
  path: (string | number)[]
  before: string
  after: string
}

/** A text of the author's before and after a call that writes it, or why such a call has nothing to change any longer. */
export type ToolReview =
  | {
      status: 'ready'
      before: string
      after: string
      /** Of the novel. */
      language?: string
      /** The text is still as the call has left it. */
      canUndo: boolean
      /** The same, record by record, where it is a story record. */
      facts?: StoryFactChange[]
      /** How many records of the chapter stay as they are. */
      kept?: number
      /** The same, field by field, where it is more than a text. */
      parts?: ChangedPart[]
      /** Absent once it is written. */
      proposed?: ProposedText
    }
  | {
      /**
       * Something that the call is about has changed since the assistant proposed it, was deleted, alone or with its novel,
       * or there are no texts to compare.
       */
      status: 'conflict' | 'gone' | 'novelGone' | 'unavailable'
      proposed?: ProposedText
    }

/** An update of a chapter's story record that the assistant has begun and not submitted. */
export interface OpenDocumentDraft {
  draftId: string
  projectId: string
  chapterId: string
  title: string
  orderIndex: number
}

/** What an earlier version has left unfinished: a draft, or notes on a book that is half read. */
export interface LeftText {
  id: string
  kind: 'earlier-draft' | 'research-notes'
  title: string
  text: string
  canDiscard: boolean
}

export interface HydratedChat {
  messages: AssistantMessage[]
  /** Ask again with the first of these messages as `before`. */
  hasOlder: boolean
  /** What the ended runs of these messages have done; a run that still lives is followed by its journal. */
  turns: AssistantTurn[]
  activeRun: { runId: string } | null
  /** Its turn is there, too. A run that went on for another and ended before its first word has no message. */
  latestRunId: string | null
}

export interface AssistantRequests {
  aiAssistantCreateSession: {
    input: AssistantScope & { id?: string; title?: string; language?: string }
    result: AiAssistantSession
  }
  aiAssistantListSessions: { input: AssistantScope; result: AiAssistantSession[] }
  aiAssistantListSessionGroups: { input: void; result: AiAssistantSessionGroup[] }
  /** The author has it go on with another model. Its next message stores the model, too. */
  aiAssistantSetSessionModel: { input: { sessionId: string; model: ModelChoice }; result: AiAssistantSession }
  aiAssistantSetSessionPinned: { input: { sessionId: string; pinned: boolean }; result: AiAssistantSession }
  /** For good: no model gives it another title. */
  aiAssistantRenameSession: { input: { sessionId: string; title: string }; result: AiAssistantSession }
  /** Sums up all but the last exchange. "CONFLICT" while an answer is on its way. */
  aiAssistantSessionCompact: { input: { sessionId: string; language?: string }; result: SessionCompaction }
  /** Ends what is at work in it. False: a tool has not let go yet; it can't write any more. */
  aiAssistantDeleteSession: { input: { sessionId: string }; result: { drained: boolean } }
  aiAssistantSessionMarkSeen: { input: RunIdentity; result: { ok: true } }
  aiAssistantRunCreate: { input: AuthoredTurn; result: CreatedRun }
  /** Goes on with what was interrupted, as another run. Asked twice, it is the same one. */
  aiAssistantRunContinue: { input: { sessionId: string; sourceRunId: string }; result: { runId: string } }
  /** Sees to it that a run is driven; whoever listens has subscribed before. */
  aiAssistantStart: { input: RunIdentity; result: { started: true } }
  /** Also ends a summary that the author has asked for. */
  aiAssistantRunStop: { input: { sessionId: string; runId?: string }; result: { stopped: boolean } }
  aiAssistantRunJoin: { input: RunIdentity & { afterSequence?: number }; result: AssistantRunEvent[] }
  /** `alwaysAllow`: calls like this one won't ask any more, where the card offers that. */
  aiAssistantApprovalRespond: {
    input: Decision & { approved: boolean; reason?: string; alwaysAllow?: boolean }
    result: RunDecisionOutcome
  }
  aiAssistantAskRespond: { input: Decision & { answers: AskAnswer[] }; result: RunDecisionOutcome }
  aiAssistantGetActivePlan: { input: { sessionId: string }; result: ActivePlan | null }
  /** The plan that a call has made, as the author saw it; null when it made none. */
  aiAssistantGetCommittedPlan: {
    input: { sessionId: string; toolInstanceId: string }
    result: WritingPlan | null
  }
  aiAssistantGetChapterToolPreview: { input: RunIdentity & { toolInstanceId: string }; result: ToolReview }
  aiAssistantListDrafts: { input: { sessionId: string }; result: OpenDocumentDraft[] }
  /** What such a draft was to change; null for one that can only be read as it stands. */
  aiAssistantDescribeLeftDraft: {
    input: { sessionId: string; draftId: string }
    result: WorldChange | WritingPlan | null
  }
  aiAssistantListLeftTexts: { input: { sessionId: string }; result: LeftText[] }
  aiAssistantDiscardDraft: { input: { sessionId: string; draftId: string }; result: void }
  /** Puts back what a call has overwritten. "CONFLICT": somebody has changed the text since. */
  aiAssistantUndoToolWrite: { input: RunIdentity & { toolInstanceId: string }; result: void }
  agentGetSettings: { input: { sessionId: string }; result: AgentSettings }
  /** `askAgain` takes back one capability: a list that a page sends back would lose what another window has added. */
  agentSetSettings: {
    input: { sessionId: string; approvalMode?: AgentSettings['approvalMode']; askAgain?: string }
    result: AgentSettings
  }
  /** What the assistant can do in such a conversation. */
  aiAssistantListTools: { input: AssistantScope; result: ToolName[] }
  /** Null before anything of it was written. */
  pitchBriefGet: { input: { sessionId: string }; result: PitchBriefView | null }
  /** Whether something that is no novel yet would go with the conversation. */
  pitchBriefSessionDeleteImpact: {
    input: { sessionId: string }
    result: { deletesUnconsumedBrief: boolean }
  }
  /** Nothing for a conversation that is not stored yet. */
  sessionAttachmentList: { input: { sessionId: string }; result: SessionAttachment[] }
  /** The name says what kind of file it is. */
  sessionAttachmentSave: {
    input: { sessionId: string; name: string; bytes: Uint8Array }
    result: SavedAttachment
  }
  sessionAttachmentDelete: { input: { sessionId: string; filename: string }; result: { success: true } }
  aiAssistantRunSummariesList: { input: void; result: AssistantRunSummary[] }
  aiAssistantListMessages: { input: { sessionId: string }; result: AssistantMessage[] }
  aiAssistantChatHydrate: { input: { threadId: string; before?: string }; result: HydratedChat }
}
