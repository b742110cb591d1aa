import { OpenAIBaseChatCompletionsTextAdapter } from '@tanstack/openai-base'
import type OpenAI from 'openai'
import type {
  ChatCompletionChunk,
  ChatCompletionMessageParam,
} from 'openai/resources/chat/completions/completions'
import { isRecord } from '../../../shared/json.ts'
import type { RequestWatch } from '../transport/exchange.ts'
import { notingFailure } from './broken-off.ts'
import { withCacheMarks } from './cache-marks.ts'
import { createCallNumbers, createSealKeeper, withSeals, wordsOf } from './chat-deltas.ts'
import { createThoughtSplitter } from './thoughts.ts'
import type { ModelMessage, ProviderItem } from './types.ts'

/** What an adapter asks of its call, for each request anew. */
export interface RequestSource {
  messages(): ModelMessage[]
  /** Of all tools those that this request holds. */
  offered<T extends { name: string }>(tools: T[] | undefined): T[] | undefined
  usedCallIds: () => Iterable<string>
  spentOutputTokens(): number
}

/** What an answer said that the framework does not pass on. */
export interface AnswerNotes {
  /** The arguments of each call as they came: the framework reads what it can't parse as an empty object. */
  argsTexts: Map<string, string>
  /** As the server has sent it. */
  usage?: unknown
  /** With Responses, the items of a whole answer; else what a server wants back beside the words. */
  items?: ProviderItem[]
}

type Options = Parameters<OpenAIBaseChatCompletionsTextAdapter<string>['chatStream']>[0]
type Chunks = ReturnType<OpenAIBaseChatCompletionsTextAdapter<string>['chatStream']>

/** Chat Completions, read with more care than the framework's own adapter does. */
export class ChatCompletionsAdapter extends OpenAIBaseChatCompletionsTextAdapter<string> {
  readonly #source: RequestSource
  readonly #watch: RequestWatch
  readonly #notes: AnswerNotes

  constructor(model: string, client: OpenAI, source: RequestSource, watch: RequestWatch, notes: AnswerNotes) {
    super(model, 'chat', client)
    this.#source = source
    this.#watch = watch
    this.#notes = notes
  }

  protected override mapOptionsToRequest(options: Options) {
    const messages = this.#source.messages()
    const passing = messages.filter(({ metadata }) => metadata?.isPassing).length
    // The framework would hold them to schemas that many servers don't take.
    const tools = this.#source.offered(options.tools)?.map(({ name, description, inputSchema }) => ({
      type: 'function' as const,
      function: { name, description, parameters: inputSchema as Record<string, unknown> },
    }))
    const request = withCacheMarks(
      super.mapOptionsToRequest({ ...options, messages, tools: undefined }),
      passing,
    )
    const { max_tokens: limit } = request
    return {
      ...request,
      ...(tools?.length && { tools }),
      ...(limit && { max_tokens: Math.max(1, limit - this.#source.spentOutputTokens()) }),
    }
  }

  /** The framework leaves out what the model thought. Some models refuse a conversation without it. */
  protected override convertMessage(message: ModelMessage) {
    const converted = withSeals(super.convertMessage(message), message.metadata?.items)
    const [thought] = message.thinking ?? []
    return (
      thought ? { ...converted, reasoning_content: thought.content } : converted
    ) as ChatCompletionMessageParam
  }

  protected override async *processStreamChunks(
    stream: AsyncIterable<ChatCompletionChunk>,
    ...rest: Parameters<OpenAIBaseChatCompletionsTextAdapter<string>['processStreamChunks']> extends [
      unknown,
      ...infer Others,
    ]
      ? Others
      : never
  ): Chunks {
    yield* withoutInputs(super.processStreamChunks(this.#mended(stream), ...rest))
  }

  async *#mended(stream: AsyncIterable<ChatCompletionChunk>): AsyncGenerator<ChatCompletionChunk> {
    const freshId = freshIds(this.#source.usedCallIds)
    const ids = new Map<number, string>()
    const numberOf = createCallNumbers()
    const seals = createSealKeeper()
    const split = createThoughtSplitter()
    this.#notes.argsTexts.clear()
    this.#notes.usage = undefined
    this.#notes.items = undefined
    for await (const event of untilFinished(notingFailure(stream, this.#watch), this.#watch)) {
      this.#notes.usage = event.usage ?? this.#notes.usage
      const [choice] = event.choices ?? []
      if (choice?.delta) Object.assign(choice.delta, wordsOf(choice.delta))
      if (choice?.delta && (choice.delta.content || choice.finish_reason)) {
        const { thought, said } = split(choice.delta.content ?? '', Boolean(choice.finish_reason))
        Object.assign(choice.delta, { content: said }, thought && { reasoning_content: thought })
      }
      for (const delta of choice?.delta?.tool_calls ?? []) {
        delta.index = numberOf(delta)
        const { function: called } = delta
        // Some send the object itself.
        if (isRecord(called?.arguments)) called.arguments = JSON.stringify(called.arguments)
        const id = ids.get(delta.index) ?? freshId(delta.id)
        ids.set(delta.index, id)
        const before = this.#notes.argsTexts.get(id) ?? ''
        this.#notes.argsTexts.set(id, before + (delta.function?.arguments ?? ''))
        delta.id = id
      }
      this.#notes.items = seals(choice?.delta)
      yield { ...event, choices: event.choices ?? [] }
    }
  }

  protected override extractReasoning(event: unknown): { text: string } | undefined {
    const delta = (event as ChatCompletionChunk).choices?.[0]?.delta as
      | { reasoning_content?: unknown; reasoning?: unknown }
      | undefined
    const text = delta?.reasoning_content ?? delta?.reasoning
    return typeof text === 'string' && text ? { text } : undefined
  }
}

/** A body may end early and in good order. Without a finish reason the answer is not whole, and none of its calls runs. */
async function* untilFinished(
  stream: AsyncIterable<ChatCompletionChunk>,
  watch: RequestWatch,
): AsyncGenerator<ChatCompletionChunk> {
  try {
    for await (const event of stream) {
      watch.finishReason = event.choices?.[0]?.finish_reason ?? watch.finishReason
      yield event
    }
  } catch (error) {
    // Behind the finish reason only the usage can be lost.
    if (!watch.finishReason) throw error
  }
  if (watch.finishReason && watch.finishReason !== 'error') return
  const incomplete = new Error('The answer broke off before its end.')
  throw Object.assign(incomplete, { code: 'provider_stream_incomplete' })
}

/**
 * Our tools take their arguments from what was stored. The framework would write its own copy into a text again, and one
 * that is nested too deep would end the answer there.
 */
export async function* withoutInputs(chunks: Chunks): Chunks {
  for await (const chunk of chunks) yield chunk.type === 'TOOL_CALL_END' ? { ...chunk, input: {} } : chunk
}

/** Without an id a call would vanish; with a used one it would never run. Most answers have no call, and ask nobody. */
export function freshIds(usedCallIds: () => Iterable<string>): (id: string | undefined) => string {
  let used: Set<string> | undefined
  return (id) => {
    used ??= new Set(usedCallIds())
    const fresh = id && !used.has(id) ? id : `call_${crypto.randomUUID().replaceAll('-', '')}`
    used.add(fresh)
    return fresh
  }
}
