import type { PlanChange, ToolName, WorldChange } from '../../../shared/assistant/index.ts'
import type { CheckedToolInput } from '../../../shared/assistant/tool-input/index.ts'
import type { ToolInstance } from '../record/index.ts'

/** What the author decides on. It was worked out once, before anybody was asked, and exactly this is written. */
export interface ApprovalTarget {
  path?: string
  title?: string
  /** What the author may allow once and for all instead. */
  capability?: string
  preview?: ChangePreview
  plan?: PlanChange
  change?: WorldChange
  /** One that is to be sent out, and writes this chapter without asking again. */
  helper?: { chapter: { title: string; number: number; hasText: boolean } }
}

export interface ApprovalVerdict {
  needed: boolean
  target?: ApprovalTarget
}

/** The place where two texts part, out of each of them. */
export interface ChangePreview {
  before: string
  after: string
  /** Where the excerpts begin. */
  offset: number
  /** Of the text after the change. */
  totalChars: number
  /** There is more of a text than its excerpt. */
  truncated: boolean
}

/** A tool of one turn: what the model is offered, and how the turn has a call run. */
export interface AssistantTool {
  name: ToolName
  description: string
  inputSchema: Record<string, unknown>
  /** Repairs and judges what a model sent. The gate asks before anything else, so that no author sees a broken call. */
  check(args: unknown): CheckedToolInput<unknown>
  /**
   * Whether the author decides on a call, and on what; null for a tool that never asks. Asked once: the answer stays with
   * the call. Refuses what can't be done.
   */
  approvalOf(call: ToolInstance): Promise<ApprovalVerdict | null>
  /**
   * Has a stored call run, and settles it. Whatever the tool does wrong becomes the call's result; what rejects is a
   * failed save, and ends the turn.
   */
  run(call: ToolInstance, signal: AbortSignal): Promise<void>
}
