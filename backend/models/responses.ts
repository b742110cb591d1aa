/*
 * Translates between the Responses interface and the forms that the rest of the model works with.
 * On the way in, the input items become chat messages, while a separate check reads the raw items
 * for what that conversion drops, such as ids and reasoning. On the way out, one generator turns
 * an answer into events: the start, then reasoning, text and calls, then a closing event with the
 * whole response. An answer in one piece is taken from that closing event, so both ways of
 * answering share their content.
 */
import { randomUUID } from 'node:crypto'
import {
  argumentPieces,
  type ChatMessage,
  freshCallId,
  type ModelRequest,
  type SpokenAnswer,
  type StreamedEvent,
  usageOf,
} from './script.ts'

/**
 * One shape for every kind of item. The fields without a question mark are there only for the
 * types that use them, so look at `type` before reading them.
 */
interface InputItem {
  type?: string
  id?: string
  role?: string
  content?: string | { type: string; text?: string }[]
  encrypted_content?: string
  call_id: string
  name: string
  arguments: string
  output: string | { text: string }[]
}

/** The input of the Responses interface as Chat Completions' messages, so that one function judges and quotes both. */
export function responsesMessages(input: unknown): ChatMessage[] {
  if (typeof input === 'string') return [{ role: 'user', content: input }]
  const messages: ChatMessage[] = []
  // Absent input gives an empty list, which `refusalOf` then refuses.
  for (const item of (input ?? []) as InputItem[]) {
    let last = messages.at(-1)
    if (item.type === 'function_call') {
      // Calls join the assistant message right before them, so a text and two calls become one
      // message with two `tool_calls`. `last` has to be set here as well, because the call is
      // added to it below.
      if (last?.role !== 'assistant') messages.push((last = { role: 'assistant', content: null }))
      const call = {
        id: item.call_id,
        type: 'function' as const,
        function: { name: item.name, arguments: item.arguments },
      }
      last.tool_calls = [...(last.tool_calls ?? []), call]
    } else if (item.type === 'function_call_output') {
      messages.push({ role: 'tool', tool_call_id: item.call_id, content: textOf(item.output) })
    } else if (item.role) {
      // Only items with a role get this far. A reasoning item without one adds no message, so it
      // doesn't part an answer from its calls.
      const content = textOf(item.content)
      // One answer, its calls first.
      if (item.role === 'assistant' && last?.tool_calls && !last.content) last.content = content
      else messages.push({ role: item.role, content })
    }
  }
  return messages
}

/**
 * Parts without a text, such as pictures, add nothing, and the others are joined without a
 * separator.
 */
const textOf = (content: string | { text?: string }[] = ''): string =>
  typeof content === 'string' ? content : content.map(({ text }) => text ?? '').join('')

const CHAT_FIELDS = ['messages', 'max_tokens', 'max_completion_tokens', 'reasoning_effort', 'stream_options']
const ID_BEGINNINGS: Record<string, string> = { message: 'msg', function_call: 'fc', reasoning: 'rs' }
/**
 * A role that isn't listed, such as system, may have parts of any type.
 */
const PARTS: Record<string, string[]> = {
  assistant: ['output_text', 'refusal'],
  user: ['input_text', 'input_image'],
  developer: ['input_text'],
}

/** What only this interface refuses. Nothing is stored here, so an item must bring along all that it stands on. */
export function itemsRefusalOf(body: ModelRequest): string | undefined {
  const foreign = CHAT_FIELDS.find((field) => field in body)
  if (foreign) return `Unknown parameter: '${foreign}'.`
  const { max_output_tokens: limit = 16, input } = body
  if (limit < 16) return `Invalid 'max_output_tokens': expected a value >= 16, but got ${limit} instead.`
  // A plain text has no items to look through.
  if (!Array.isArray(input)) return undefined
  const ids = new Set<string>()
  for (const [at, item] of (input as InputItem[]).entries()) {
    const { type = 'message', id, role = '', content } = item
    const beginning = ID_BEGINNINGS[type]
    if (id && beginning && !id.startsWith(beginning))
      return `Invalid 'input[${at}].id': '${id}'. Expected an ID that begins with '${beginning}'.`
    if (id && ids.has(id)) return `Duplicate item found with id ${id}.`
    if (id) ids.add(id)
    // Stays false for a plain text and undefined when all parts fit; only a part of the wrong type
    // gets refused.
    const stranger =
      Array.isArray(content) && content.find((part) => PARTS[role] && !PARTS[role].includes(part.type))
    if (stranger) return `Invalid value: '${stranger.type}' in input[${at}].`
    if (type !== 'reasoning') continue
    if (!item.encrypted_content) return `Item with id '${id}' not found.`
    // Reasoning at the end of the input has no next item and is refused, as is reasoning followed
    // by more reasoning or by a user's message.
    const next = (input as InputItem[])[at + 1]
    const isFollowed = next?.type === 'function_call' || next?.role === 'assistant'
    if (!isFollowed)
      return `Item '${id}' of type 'reasoning' was provided without its required following item.`
  }
  return undefined
}

/** The pieces of one answer as the Responses interface streams them. */
export function* responsesEvents(answer: SpokenAnswer, request: ModelRequest): Generator<StreamedEvent> {
  const { text = [], reasoning = [], calls, isSparse } = answer
  const status = statusOf(answer)
  // Holds finished items only, so its length is the index of the item being streamed. Each item
  // must be finished before the next one asks for its place.
  const output: object[] = []
  const state = { id: freshId('resp'), object: 'response', created_at: 1, model: request.model }
  const at = (item: { id?: string }) => ({ item_id: item.id, output_index: output.length })
  const event = (type: string, more: object): StreamedEvent => ({ event: { type, ...more } })
  // Marks the events that `piecesOf` counts for `cutAfter` and pauses before; the events around
  // them go out without a pause.
  const piece = (type: string, more: object): StreamedEvent => ({ ...event(type, more), isPiece: true })
  // `push` returns the new length, so the first item gets 1 - 1 = 0, the same index that `at` gave
  // it while it was open.
  const finished = (item: object): StreamedEvent =>
    event('response.output_item.done', { output_index: output.push(item) - 1, item })

  yield event('response.created', { response: { ...state, status: 'in_progress', output: [] } })
  if (reasoning.length) {
    const item = { type: 'reasoning', id: freshId('rs'), summary: [] as object[] }
    const place = { ...at(item), summary_index: 0 }
    yield event('response.output_item.added', { output_index: 0, item })
    yield event('response.reasoning_summary_part.added', {
      ...place,
      part: { type: 'summary_text', text: '' },
    })
    for (const delta of reasoning) yield piece('response.reasoning_summary_text.delta', { ...place, delta })
    const part = { type: 'summary_text', text: reasoning.join('') }
    yield event('response.reasoning_summary_part.done', { ...place, part })
    // Sealed content comes only on request. A client that sends the item back without it is
    // refused by `itemsRefusalOf`.
    const isSealed = request.include?.includes('reasoning.encrypted_content')
    yield finished({ ...item, summary: [part], ...(isSealed && { encrypted_content: freshId('sealed') }) })
  }
  if (text.length) {
    // With `isSparse` the id is undefined, and JSON leaves out both it and the `item_id` derived
    // from it.
    const item = { type: 'message', id: itemId('msg', answer), role: 'assistant', status }
    const place = { ...at(item), content_index: 0 }
    const part = (said: string) => ({ type: 'output_text', text: said, annotations: [] })
    yield event('response.output_item.added', { output_index: output.length, item: { ...item, content: [] } })
    yield event('response.content_part.added', { ...place, part: part('') })
    for (const delta of text) yield piece('response.output_text.delta', { ...place, delta })
    yield event('response.output_text.done', { ...place, text: text.join('') })
    yield event('response.content_part.done', { ...place, part: part(text.join('')) })
    yield finished({ ...item, content: [part(text.join(''))] })
  }
  for (const { id, name, args } of calls) {
    // `call_id` ties a later result to this call and is there even in a sparse answer; an empty id
    // is replaced like a missing one.
    const item = {
      type: 'function_call',
      id: itemId('fc', answer),
      call_id: id || freshCallId(),
      name,
      arguments: args,
      status,
    }
    // Must be read before `finished` adds the item, or the index would be one too high.
    const place = at(item)
    const { output_index } = place
    // Unlike the start of a text, this counts as a piece: a call with 30 characters of arguments
    // makes four, this one and deltas of 12, 12 and 6.
    yield piece('response.output_item.added', { output_index, item: { ...item, arguments: '' } })
    for (const delta of argumentPieces(args))
      yield piece('response.function_call_arguments.delta', { ...place, delta })
    yield event('response.function_call_arguments.done', { ...place, arguments: args })
    yield finished(item)
  }
  // Comes after the items, so the failed response still lists what was said before it, and no
  // other closing event follows.
  if (answer.failure) {
    const failed = { ...state, status: 'failed', output, error: answer.failure }
    yield event('response.failed', { response: failed })
    return
  }
  const ended = { ...state, ...endOf(answer), output: isSparse ? undefined : output }
  yield event(`response.${status}`, { response: ended })
}

/** The same answer to a request that wants it in one piece. */
export function wholeResponse(answer: SpokenAnswer, request: ModelRequest): object {
  // Each path through the generator ends with an event that carries a `response`, even for an
  // empty answer, which is what the cast relies on.
  const last = [...responsesEvents(answer, request)].at(-1)?.event as { response: object }
  return last.response
}

const statusOf = ({ finish }: SpokenAnswer) => (finish && finish !== 'stop' ? 'incomplete' : 'completed')
/**
 * The beginnings used for items match `ID_BEGINNINGS`, so these ids pass `itemsRefusalOf` when a
 * client sends them back.
 */
const freshId = (beginning: string) => `${beginning}_${randomUUID().replaceAll('-', '')}`
const itemId = (beginning: string, { isSparse }: SpokenAnswer) => (isSparse ? undefined : freshId(beginning))

function endOf(answer: SpokenAnswer): object {
  // Without a scripted usage the counts are 10 and 5, so the total is 15. `named` is spread last
  // and can replace any of these fields.
  const { input, output, cached, named } = usageOf(answer)
  const reason = answer.finish === 'length' ? 'max_output_tokens' : answer.finish
  const status = statusOf(answer)
  return {
    status,
    incomplete_details: status === 'incomplete' ? { reason } : null,
    usage: {
      input_tokens: input,
      output_tokens: output,
      total_tokens: input + output,
      input_tokens_details: { cached_tokens: cached },
      output_tokens_details: { reasoning_tokens: 0 },
      ...named,
    },
  }
}
