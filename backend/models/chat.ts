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
  const { text = [], reasoning = [], calls, finish } = answer
  const head = { id: 'answer', object: 'chat.completion.chunk', created: 1, model: request.model }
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
  for (const content of reasoning) yield piece({ reasoning_content: content })
  for (const content of text) yield piece({ content })
  for (const [index, call] of calls.entries()) {
    const id = call.id ?? freshCallId()
    yield piece({
      tool_calls: [
        {
          index,
          ...(id && { id }),
          type: 'function',
          function: { name: call.name, arguments: '' },
          ...(answer.seal && { extra_content: { seal: answer.seal } }),
        },
      ],
    })
    for (const part of argumentPieces(call.args))
      yield piece({ tool_calls: [{ index, function: { arguments: part } }] })
  }
  if (answer.failure) {
    yield { event: { error: answer.failure } }
    return
  }
  const finish_reason = finish ?? (calls.length ? 'tool_calls' : 'stop')
  yield { event: { ...head, choices: [{ index: 0, delta: {}, finish_reason }] } }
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
