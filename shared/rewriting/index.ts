import type { ModelChoice, RunIdentity } from '../assistant/index.ts'
import type { SerializedIpcError } from '../requests/error-record.ts'

/** What an author can ask of a passage with one press; "custom" stands for their own words alone. */
export const REWRITE_OPERATIONS = ['custom', 'polish', 'shorten', 'expand', 'rephrase'] as const
export type RewriteOperation = (typeof REWRITE_OPERATIONS)[number]

/** What several versions by one model are to differ in. */
export const VARIATION_HINTS = ['closer', 'shorter', 'freer'] as const
export type VariationHint = (typeof VARIATION_HINTS)[number]

export const MAX_VERSIONS = 3

/**
 * What the model may read beside the passage: the prose around it, the story world, the ends of other chapters, memories.
 * Earlier versions let their authors switch it off, and that still holds. Absent is true.
 */
export const REWRITE_PRIVACY = [
  'includeSummaries',
  'includeRelatedAssets',
  'includeRecentChapters',
  'includeMemory',
] as const
export type RewritePrivacy = Partial<Record<(typeof REWRITE_PRIVACY)[number], boolean>>

/** One version of a passage. */
export interface RewriteRequest {
  /** Made up by the page, which hears of this version under it. */
  sessionId: string
  projectId: string
  chapterId: string
  selectedText: string
  beforeContext: string
  afterContext: string
  operation: RewriteOperation
  userInstruction: string
  variationHint?: VariationHint
  privacy?: RewritePrivacy
  /** The author's usual model when absent. */
  model?: ModelChoice
}

/** The model that writes a version. */
export interface WritingModel extends ModelChoice {
  providerName: string
}

/** What a page hears of a version; nothing comes after "done" or "error", nor once it was cancelled. */
export type RewriteStreamEvent = { sessionId: string } & (
  | { type: 'context'; model: WritingModel }
  | { type: 'delta'; delta: string }
  | { type: 'done'; finalText: string }
  | { type: 'error'; failure: SerializedIpcError }
)

/** A call that has written a chapter. */
export interface ForkAddress extends RunIdentity {
  toolInstanceId: string
}

/** Why there are no other versions of a chapter, or why one can't take its place. */
export const FORK_REFUSALS = [
  'anchor_not_found',
  'anchor_not_a_prose_write',
  'anchor_already_settled',
  'anchor_context_expired',
  'anchor_protocol_unsupported',
  'baseline_drifted',
  'no_usable_model',
  'candidate_expired',
  'write_failed',
] as const
export type ForkRefusal = (typeof FORK_REFUSALS)[number]
export interface ForkRefused {
  ok: false
  refusal: ForkRefusal
}

/** The chapter whose versions are wanted. */
export interface TurnForkAnchor {
  /** A pending write waits for its author, and the chapter doesn't say it yet. */
  kind: 'pending_write' | 'committed_write'
  projectId: string
  chapterId: string
  chapterTitle: string
  /** Who wrote the first version. */
  model: WritingModel
}

export interface ForkStart extends ForkAddress {
  batchId: string
  /** With the one that stands in the chapter. */
  totalCandidateCount: number
  /** Who writes the others; where there are fewer, the model of the first one does. */
  models?: ModelChoice[]
}

export interface StartedFork {
  ok: true
  anchor: TurnForkAnchor
  originalContent: string
  candidates: { sessionId: string; variationHint?: VariationHint }[]
}

/** What a page hears of the versions of a chapter, each under its own id. */
export type TurnForkStreamEvent = { batchId: string; sessionId: string } & (
  | { type: 'context'; model: WritingModel }
  | { type: 'delta'; delta: string }
  /** Without a text where the model has written none. */
  | { type: 'done'; content: string }
  | { type: 'error'; failure: SerializedIpcError }
)

export interface RewritingRequests {
  agentTurnForkPreflight: { input: ForkAddress; result: { ok: true; anchor: TurnForkAnchor } | ForkRefused }
  agentTurnForkStart: { input: ForkStart; result: StartedFork | ForkRefused }
  agentTurnForkCancel: { input: { batchId: string }; result: { cancelled: number } }
  agentTurnForkSelect: {
    input: ForkAddress & { batchId: string; candidateId: string }
    result: { ok: true; chapterId: string } | ForkRefused
  }
  agentRewriteSelection: { input: RewriteRequest; result: { sessionId: string } }
  agentRewriteSelectionCancel: { input: { sessionId: string }; result: { cancelled: boolean } }
}
