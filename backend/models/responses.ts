import {
  argumentPieces,
  type ChatMessage,
  freshCallId,
  type ModelRequest,
  type SpokenAnswer,
  type StreamedEvent,
  usageOf,
} from './script.ts'

interface InputItem {
  type?: string
  role?: string
  content?: string | { text: string }[]
  call_id: string
  name: string
  arguments: string
  output: string
}

/** The input of the Responses interface as Chat Completions' messages, so that one function judges and quotes both. */
export function responsesMessages(input: unknown): ChatMessage[] {
  if (typeof input === 'string') return [{ role: 'user', content: input }]
  const messages: ChatMessage[] = []
  for (const item of (input ?? []) as InputItem[]) {
    let last = messages.at(-1)
    if (item.type === 'function_call') {
      if (last?.role !== 'assistant') messages.push((last = { role: 'assistant', content: null }))
      const call = {
        id: item.call_id,
        type: 'function' as const,
        function: { name: item.name, arguments: item.arguments },
      }
      last.tool_calls = [...(last.tool_calls ?? []), call]
    } else if (item.type === 'function_call_output') {
      messages.push({ role: 'tool', tool_call_id: item.call_id, content: item.output })
    } else if (item.role) {
      const content =
        typeof item.content === 'string'
          ? item.content
          : (item.content ?? []).map((part) => part.text).join('')
      // One answer, its calls first.
      if (item.role === 'assistant' && last?.tool_calls && !last.content) last.content = content
      else messages.push({ role: item.role, content })
    }
  }
  return messages
}

/** The pieces of one answer as the Responses interface streams them. */
export function* responsesEvents(answer: SpokenAnswer, request: ModelRequest): Generator<StreamedEvent> {
  const { text = [], reasoning = [], calls, finish } = answer
  const { input, output, cached } = usageOf(answer)
  const done: object[] = []
  const status = finish && finish !== 'stop' ? 'incomplete' : 'completed'
  const response = (state: string, more: object) => ({
    id: 'answer',
    object: 'response',
    model: request.model,
    status: state,
    output: done,
    ...more,
  })
  yield { event: { type: 'response.created', response: response('in_progress', { output: [] }) } }
  for (const delta of reasoning) {
    const place = { item_id: 'rs_1', output_index: 0, summary_index: 0 }
    yield { event: { type: 'response.reasoning_summary_text.delta', ...place, delta }, isPiece: true }
  }
  if (text.length) {
    const content = [{ type: 'output_text', text: text.join(''), annotations: [] }]
    const item = { type: 'message', id: 'msg_1', role: 'assistant', status, content }
    yield {
      event: { type: 'response.output_item.added', output_index: 0, item: { ...item, content: [] } },
    }
    const place = { item_id: 'msg_1', output_index: 0, content_index: 0 }
    const part = { type: 'output_text', text: '', annotations: [] }
    yield { event: { type: 'response.content_part.added', ...place, part } }
    for (const delta of text) {
      yield { event: { type: 'response.output_text.delta', ...place, delta }, isPiece: true }
    }
    yield { event: { type: 'response.output_item.done', output_index: 0, item } }
    done.push(item)
  }
  for (const [index, call] of calls.entries()) {
    const output_index = done.length
    const item = {
      type: 'function_call',
      id: `fc_${index}`,
      call_id: call.id || freshCallId(),
      name: call.name,
      arguments: call.args,
      status,
    }
    const place = { item_id: item.id, output_index }
    const added = { ...item, arguments: '' }
    yield { event: { type: 'response.output_item.added', output_index, item: added }, isPiece: true }
    for (const delta of argumentPieces(call.args))
      yield { event: { type: 'response.function_call_arguments.delta', ...place, delta }, isPiece: true }
    yield { event: { type: 'response.function_call_arguments.done', ...place, arguments: call.args } }
    yield { event: { type: 'response.output_item.done', output_index, item } }
    done.push(item)
  }
  const usage = {
    input_tokens: input,
    output_tokens: output,
    total_tokens: input + output,
    input_tokens_details: { cached_tokens: cached },
  }
  const reason = finish === 'length' ? 'max_output_tokens' : finish
  const incomplete = status === 'incomplete' && { incomplete_details: { reason } }
  yield { event: { type: `response.${status}`, response: response(status, { usage, ...incomplete }) } }
}
