import { setMaxListeners } from 'node:events'
import { setTimeout as pause } from 'node:timers/promises'
import { chat, maxIterations } from '@tanstack/ai'
import { CALL_ATTEMPTS, DEFAULT_STREAM_ADMISSION } from '../limits.ts'
import { resolveModelCapabilities } from '../providers/capabilities.ts'
import { retryBackoffDelay } from '../transport/backoff.ts'
import { createProviderRoute } from '../transport/chain.ts'
import type { RequestWatch } from '../transport/exchange.ts'
import { ModelRunError, modelRunError, StreamAdmissionError } from '../transport/failure.ts'
import { isOverflow } from '../transport/overflow.ts'
import { createAnswerReader } from './answer-reader.ts'
import { type AnswerNotes, ChatCompletionsAdapter, type RequestSource } from './chat-adapter.ts'
import { ModelClient } from './client.ts'
import { logFailure } from './log-lines.ts'
import { plainSchema } from './plain-schema.ts'
import { ResponsesAdapter } from './responses-adapter.ts'
import type { NovelTextStreamInput } from './types.ts'

/** The most that a timer can hold: each request has its own limit, which begins when it leaves. */
const NO_TIMEOUT = 2 ** 31 - 1

/**
 * Every streamed request to a model goes through here. Answers the text of the last answer when the loop has ended: the
 * model has finished, or the call was paused by an interrupt. A failure is a `ModelRunError`, an abort the signal's reason,
 * and an answer beyond all measure a `StreamAdmissionError`.
 */
export async function streamNovelText(input: NovelTextStreamInput): Promise<string> {
  const { signal } = input.abortController ?? new AbortController()
  for (let attempt = 1; ; attempt++) {
    const watch: RequestWatch = {}
    const notes: AnswerNotes = { argsTexts: new Map() }
    const reader = createAnswerReader(input, notes, watch)
    try {
      return await streamOnce(input, signal, { watch, notes, reader })
    } catch (error) {
      if (error instanceof ModelRunError || error instanceof StreamAdmissionError)
        logFailure(input, watch, error, attempt)
      const isPassing = error instanceof ModelRunError && error.isPassing
      const isLast = input.isRepeatedByCaller || reader.hasSpoken || attempt === CALL_ATTEMPTS
      if (!isPassing || isLast || signal.aborted) throw error
      const waitMs = error.retryAfterMs ?? retryBackoffDelay(attempt)
      await pause(waitMs, undefined, { signal, ref: false }).catch(() => signal.throwIfAborted())
    }
  }
}

interface Listening {
  watch: RequestWatch
  notes: AnswerNotes
  reader: ReturnType<typeof createAnswerReader>
}

async function streamOnce(
  input: NovelTextStreamInput,
  signal: AbortSignal,
  { watch, notes, reader }: Listening,
): Promise<string> {
  const { credential, systemPrompts = [], tools = [], gatewayContext: identity, wrapFetch } = input
  const messages = typeof input.messages === 'function' ? input.messages : () => input.messages as []
  const { maxResponseDurationMs: maxDurationMs } = input.streamAdmission ?? DEFAULT_STREAM_ADMISSION
  const route = createProviderRoute(credential, { watch, identity, maxDurationMs, wrapFetch })
  const client = new ModelClient({
    apiKey: credential.apiKey,
    baseURL: route.baseUrl,
    fetch: route.fetch,
    maxRetries: 0,
    timeout: NO_TIMEOUT,
    // It prints what it can't parse: the author's text.
    logLevel: 'off',
  })
  const { usedCallIds = () => [], spentOutputTokens = () => 0 } = input
  const source: RequestSource = {
    messages,
    usedCallIds,
    spentOutputTokens,
    offered: (all) =>
      all && input.offeredTools
        ? input.offeredTools().flatMap((name) => all.find((tool) => tool.name === name) ?? [])
        : all,
  }
  const isResponses = resolveModelCapabilities(credential.provider).apiMode === 'responses'
  const Adapter = isResponses ? ResponsesAdapter : ChatCompletionsAdapter
  const adapter = new Adapter(credential.modelId, client, source, watch, notes)

  // The loop ends its own controller, too, and that must not reach whoever asked.
  const abortController = new AbortController()
  const abort = () => abortController.abort(signal.reason)
  signal.addEventListener('abort', abort, { once: true })
  if (signal.aborted) abort()
  setMaxListeners(0, abortController.signal) // the client leaves one with each request
  try {
    const loop = chat({
      adapter,
      messages: input.openCalls?.() ?? messages(), // says which calls are open
      systemPrompts: [...systemPrompts],
      tools: tools.map(offered),
      interrupts: [...(input.interrupts ?? [])],
      middleware: [reader.middleware, ...(input.middleware ?? [])],
      agentLoopStrategy: maxIterations(input.maxIterations ?? 1),
      modelOptions: {
        ...modelOptions(credential),
        // Elsewhere servers find by themselves what they have read before.
        ...(isResponses && identity?.conversationId && { prompt_cache_key: identity.conversationId }),
        ...input.modelOptions,
      },
      abortController,
      debug: false, // it prints arguments that it can't parse
    })
    for await (const _ of loop);
  } finally {
    signal.removeEventListener('abort', abort)
    if (!reader.fault) await reader.endSegment()
  }
  if (reader.fault) throw reader.fault
  signal.throwIfAborted()
  if (reader.runError) throw modelRunError(reader.runError, watch, credential)
  const hasCalled = notes.argsTexts.size > 0
  const isFull = watch.finishReason === 'length' && reader.wasCrowdedOut
  if (isFull || isOverflow({ message: watch.finishReason }))
    throw new ModelRunError('context_budget_exceeded', 'The conversation has filled the whole context.')
  // Cut within a call it goes on: the model hears that its arguments broke off.
  if (watch.finishReason === 'length' && !hasCalled)
    throw new ModelRunError('output_limit', 'The answer reached the output limit of the model.')
  if (watch.finishReason === 'content_filter')
    throw new ModelRunError('content_filtered', 'The provider withheld the rest of the answer.')
  if (!hasCalled && !reader.finalText.trim())
    throw new ModelRunError('provider_empty_completion', 'The model said nothing.', { isPassing: true })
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
    inputSchema: plainSchema(inputSchema),
    execute: (args: unknown, context?: { toolCallId?: string; abortSignal?: AbortSignal }) =>
      execute(args, {
        toolCallId: context?.toolCallId ?? '',
        abortSignal: context?.abortSignal ?? new AbortController().signal,
      }),
  }
}

/** The framework puts these into the request as they are. They have the names of Chat Completions. */
function modelOptions({ provider }: NovelTextStreamInput['credential']): Record<string, unknown> {
  const { maxTokens, reasoningEffort, thinkingEnabled } = provider.parameters
  const {
    apiMode,
    supportsReasoningSummary,
    reasoningSummaryModes: modes,
  } = resolveModelCapabilities(provider)
  const summary =
    apiMode === 'responses' && supportsReasoningSummary
      ? (['detailed', 'auto'].find((mode) => modes.includes(mode)) ?? modes[0])
      : undefined
  return {
    ...(provider.source === 'gateway' &&
      thinkingEnabled !== undefined && { thinking_enabled: thinkingEnabled }),
    ...(maxTokens !== undefined && { max_tokens: maxTokens }),
    ...(reasoningEffort && { reasoning_effort: reasoningEffort }),
    ...(summary && { reasoning_summary: summary }),
  }
}
