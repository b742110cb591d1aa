/*
 * Turns a scripted answer into the format of Chat Completions, either as a stream of chunks or as
 * one object. The stream opens with the role, then gives reasoning, text and tool calls, and
 * closes with the finish reason, the usage if asked for, and an end mark. The traits of a provider
 * change the shape of single chunks, not this order. Nothing is sent here: whoever runs the
 * generator takes the events one by one.
 */
import { randomUUID } from 'node:crypto'
import { type Provider, sealedThoughts } from './providers.ts'
import {
  argumentPieces,
  freshCallId,
  type ModelRequest,
  type SpokenAnswer,
  type StreamedEvent,
  usageOf,
} from './script.ts'

/** The pieces of one answer as Chat Completions streams them. */
export function* chatEvents(answer: SpokenAnswer, request: ModelRequest): Generator<StreamedEvent> {
  // Without a provider each trait reads as undefined, which selects the plain form throughout.
  const { text = [], reasoning = [], calls, finish, provider = {} as Partial<Provider> } = answer
  const head = { id: 'answer', object: 'chat.completion.chunk', created: 1, model: request.model }
  // The mark sets chunks with content apart from the frame: the opening role, a failure, the
  // finish reason, the usage and the end go without it.
  const piece = (delta: object): StreamedEvent => ({
    event: { ...head, choices: [{ index: 0, delta, finish_reason: null }] },
    isPiece: true,
  })
  yield {
    event: {
      ...head,
      choices: [{ index: 0, delta: { role: 'assistant', content: '' }, finish_reason: null }],
    },
  }
  for (const thought of reasoning)
    yield piece(
      provider.speaksInParts
        ? { content: [{ type: 'thinking', thinking: [{ type: 'text', text: thought }] }] }
        : { reasoning_content: thought },
    )
  for (const said of text)
    yield piece({ content: provider.speaksInParts ? [{ type: 'text', text: said }] : said })
  if (provider.seals === 'message') yield piece({ reasoning_details: sealedThoughts() })
  for (const [place, call] of calls.entries()) {
    // Clients join the chunks of a call by this index. The second call normally has 1; with
    // countsNoCalls it has 0 like the first, and a client must tell them apart by other means.
    const index = provider.countsNoCalls ? 0 : place
    // The script's own id comes first, then the provider's way of making one, then the common one.
    const id = call.id ?? (provider.callId ?? freshCallId)()
    yield piece({
      tool_calls: [
        {
          index,
          ...(id && { id }),
          type: 'function',
          function: { name: call.name, arguments: '' },
          ...(provider.seals === 'calls' && {
            extra_content: { google: { thought_signature: randomUUID() } },
          }),
        },
      ],
    })
    // The arguments follow in chunks without id or name, so the index alone ties them to their
    // call.
    for (const part of argumentPieces(call.args))
      yield piece({ tool_calls: [{ index, function: { arguments: part } }] })
  }
  // Comes after everything that was said, and ends the stream without a finish reason, usage or
  // end mark.
  if (answer.failure) {
    yield { event: { error: answer.failure } }
    return
  }
  const finish_reason = finish ?? (calls.length ? 'tool_calls' : 'stop')
  yield { event: { ...head, choices: [{ index: 0, delta: {}, finish_reason }] } }
  // Usage has a chunk of its own with no choices, after the finish reason. With 70 in and 7 out
  // the total is 77.
  if (request.stream_options?.include_usage) {
    const { input, output, cached, named } = usageOf(answer)
    const usage = {
      prompt_tokens: input,
      completion_tokens: output,
      total_tokens: input + output,
      prompt_tokens_details: { cached_tokens: cached },
      ...named,
    }
    yield { event: { ...head, choices: [], usage } }
  }
  yield { event: '[DONE]' }
}

/** The same answer to a request that wants it in one piece. */
export function wholeChatAnswer(answer: SpokenAnswer, request: ModelRequest): object {
  const { input, output } = usageOf(answer)
  const tool_calls = answer.calls.map((call) => ({
    id: call.id ?? freshCallId(),
    type: 'function',
    function: { name: call.name, arguments: call.args },
  }))
  // Without a text the content is null, and without calls the field tool_calls is missing rather
  // than an empty list.
  return {
    id: 'answer',
    object: 'chat.completion',
    created: 1,
    model: request.model,
    choices: [
      {
        index: 0,
        message: {
          role: 'assistant',
          content: answer.text?.join('') ?? null,
          ...(tool_calls.length && { tool_calls }),
        },
        finish_reason: answer.finish ?? (tool_calls.length ? 'tool_calls' : 'stop'),
      },
    ],
    usage: { prompt_tokens: input, completion_tokens: output, total_tokens: input + output },
  }
}
