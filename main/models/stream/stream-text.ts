import { setMaxListeners } from 'node:events'
import { chat, maxIterations } from '@tanstack/ai'
import OpenAI from 'openai'
import { MAX_RESPONSE_DURATION_MS } from '../limits.ts'
import { createProviderRoute } from '../transport/chain.ts'
import { ModelRunError, modelRunError } from '../transport/failure.ts'
import type { RequestWatch } from '../transport/request-watch.ts'
import { createAnswerReader } from './answer-reader.ts'
import { type AnswerNotes, ChatCompletionsAdapter } from './chat-adapter.ts'
import type { NovelTextStreamInput } from './types.ts'

/**
 * Every streamed request to a model goes through here. Answers the text of the last answer when the loop has ended: the
 * model has finished, or the call was paused by an interrupt. A failure is a `ModelRunError`, an abort the signal's reason.
 */
export async function streamNovelText(input: NovelTextStreamInput): Promise<string> {
  const { credential, systemPrompts = [], tools = [], abortController = new AbortController() } = input
  const messages = typeof input.messages === 'function' ? input.messages : () => input.messages as []
  const watch: RequestWatch = {}
  const notes: AnswerNotes = { argsTexts: new Map() }
  const route = createProviderRoute(credential, watch)
  const client = new OpenAI({
    apiKey: credential.apiKey,
    baseURL: route.baseUrl,
    fetch: route.fetch,
    maxRetries: 0,
    timeout: MAX_RESPONSE_DURATION_MS,
    // It prints what it can't parse: the author's text.
    logLevel: 'off',
  })
  const source = { messages, usedCallIds: input.usedCallIds ?? (() => []) }
  const adapter = new ChatCompletionsAdapter(credential.modelId, client, source, watch, notes)
  const reader = createAnswerReader(input, notes)

  const { signal } = abortController
  setMaxListeners(0, signal) // the client leaves one with each request
  try {
    const loop = chat({
      adapter,
      messages: messages(), // says which calls are open
      systemPrompts: [...systemPrompts],
      tools: tools.map(offered),
      interrupts: [...(input.interrupts ?? [])],
      middleware: [reader.middleware, ...(input.middleware ?? [])],
      agentLoopStrategy: maxIterations(input.maxIterations ?? 1),
      modelOptions: modelOptions(credential),
      abortController,
      debug: false, // it prints arguments that it can't parse
    })
    for await (const _ of loop);
  } finally {
    if (!reader.fault) await reader.endSegment()
  }
  if (reader.fault) throw reader.fault
  signal.throwIfAborted()
  if (reader.runError) throw modelRunError(reader.runError, watch, credential.apiKey)
  // Cut within a call it goes on: the model hears that its arguments broke off.
  if (watch.finishReason === 'length' && notes.argsTexts.size === 0)
    throw new ModelRunError('output_limit', 'The answer reached the output limit of the model.')
  if (watch.finishReason === 'content_filter')
    throw new ModelRunError('content_filtered', 'The provider withheld the rest of the answer.')
  return reader.finalText
}

function offered({
  name,
  description,
  inputSchema,
  execute,
}: NonNullable<NovelTextStreamInput['tools']>[number]) {
  return {
    name,
    description,
    inputSchema,
    execute: (args: unknown, context?: { toolCallId?: string; abortSignal?: AbortSignal }) =>
      execute(args, {
        toolCallId: context?.toolCallId ?? '',
        abortSignal: context?.abortSignal ?? new AbortController().signal,
      }),
  }
}

/** The framework puts these into the request as they are. */
function modelOptions({ provider }: NovelTextStreamInput['credential']): Record<string, unknown> {
  const { maxTokens, reasoningEffort } = provider.parameters
  return {
    ...(maxTokens !== undefined && { max_tokens: maxTokens }),
    ...(reasoningEffort && { reasoning_effort: reasoningEffort }),
  }
}
