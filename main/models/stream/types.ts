import type { chat, ChatMiddleware, ModelMessage } from '@tanstack/ai'
import type { StreamAdmissionPolicy } from '../limits.ts'
import type { ModelProviderCredential } from '../providers/repository.ts'
import type { RequestIdentity } from '../transport/opencode.ts'

export type { ModelMessage }
type Awaitable = void | Promise<void>

export interface TextSegmentSnapshot {
  segmentId: string
  /** The whole text of the segment so far. */
  text: string
  phase: 'provisional' | 'final'
}

export type ToolCallPhaseEvent = { toolCallId: string; toolName: string } & (
  | { phase: 'start' }
  | { phase: 'args'; delta: string }
  | { phase: 'end' }
)

/** A call as the model has declared it, once its answer is whole. */
export interface DeclaredCall {
  toolCallId: string
  toolName: string
  argsText: string
  /** The arguments broke off before their end; such a call must not run. */
  isTruncated: boolean
}

/** Something that a model has said or sealed in a form of its own, as only the same model gets it back. */
export interface ProviderItem extends Record<string, unknown> {
  type: 'message' | 'reasoning' | 'function_call'
}

export interface NovelTextUsage {
  promptTokens: number
  completionTokens: number
  cachedPromptTokens?: number
  cacheWriteTokens?: number
  providerCost?: number
}

interface OfferedTool {
  name: string
  description: string
  /** Plain JSON Schema: with any other the framework answers wrong input itself, and no hook hears of that call. */
  inputSchema: Record<string, unknown>
  execute: (input: unknown, context: { toolCallId: string; abortSignal: AbortSignal }) => Promise<unknown>
}

export interface NovelTextStreamInput {
  credential: ModelProviderCredential & { apiKey: string }
  /**
   * A function is asked anew for each request: what the framework remembers differs from what was stored. The last ones
   * can say in their `metadata` that they are passing (`isPassing`): the next request won't hold them. There an answer can
   * also have the items (`items`) that stand for it with Responses, and go with it otherwise.
   */
  messages: ModelMessage[] | (() => ModelMessage[])
  /** What the framework begins with: the answer whose calls are still to run, before a long transcript is read. */
  openCalls?: () => ModelMessage[]
  systemPrompts?: readonly string[]
  tools?: readonly OfferedTool[]
  /** The names of those that the next request holds, in their order; all of them when absent. Any of them may be called. */
  offeredTools?: () => readonly string[]
  /** Requests at most; the framework alone would stop after five. */
  maxIterations?: number
  /** Ids that no new call may bear: the framework takes a call for answered when any earlier result bears its id. */
  usedCallIds?: () => Iterable<string>
  abortController?: Pick<AbortController, 'signal'>
  /** Whose request this is; some services keep what belongs together on one machine. */
  gatewayContext?: RequestIdentity
  streamAdmission?: StreamAdmissionPolicy
  /** What an answer that broke off has said already; it counts against the limit of the one that goes on. */
  spentOutputTokens?: () => number
  /** Looks on at each request and its answer, and must change neither. */
  wrapFetch?: (send: typeof fetch) => typeof fetch
  /** The caller asks again by itself. Otherwise a call that has said nothing yet is repeated after a passing failure. */
  isRepeatedByCaller?: boolean
  /** Fields of the request itself; they go before what the author has set. */
  modelOptions?: Readonly<Record<string, unknown>>
  interrupts?: NonNullable<Parameters<typeof chat>[0]['interrupts']>
  middleware?: readonly ChatMiddleware[]

  // Awaited in the order in which the pieces came; what one of them throws ends the call and reaches the caller.
  onProviderRequestStarted?(): Awaitable
  onTextSnapshot?(snapshot: TextSegmentSnapshot): Awaitable
  onReasoning?(delta: string): Awaitable
  onToolCall?(event: ToolCallPhaseEvent): Awaitable
  onUsage?(usage: NovelTextUsage): Awaitable
  /** The answer is whole, and none of its tools has run. Not called for an answer that broke off. */
  onAnswerFinished?(calls: readonly DeclaredCall[], items?: readonly ProviderItem[]): Awaitable
  onDelta?(delta: string): void
}
