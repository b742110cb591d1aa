import type { ModelChoice } from '../assistant/index.ts'
import type { SerializedIpcError } from '../requests/error-record.ts'

/** What an author can ask of a passage with one press; "custom" stands for their own words alone. */
export const REWRITE_OPERATIONS = ['custom', 'polish', 'shorten', 'expand', 'rephrase'] as const
export type RewriteOperation = (typeof REWRITE_OPERATIONS)[number]

/** What several versions by one model are to differ in. */
export const VARIATION_HINTS = ['closer', 'shorter', 'freer'] as const
export type VariationHint = (typeof VARIATION_HINTS)[number]

export const MAX_VERSIONS = 3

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

export interface RewritingRequests {
  agentRewriteSelection: { input: RewriteRequest; result: { sessionId: string } }
  agentRewriteSelectionCancel: { input: { sessionId: string }; result: { cancelled: boolean } }
}
