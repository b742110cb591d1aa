import type { Response, ResponseOutputItem, ResponseStreamEvent } from 'openai/resources/responses/responses'
import { isRecord, parsedJson } from '../../../shared/json.ts'
import type { RequestWatch } from '../transport/exchange.ts'
import type { AnswerNotes } from './chat-adapter.ts'
import { createThoughtSplitter } from './thoughts.ts'
import type { ProviderItem } from './types.ts'

type Item = ResponseOutputItem & { id?: string }
type TextDelta = Extract<ResponseStreamEvent, { type: 'response.output_text.delta' }>

/**
 * The events of one answer as the framework can read them. It takes a full answer that reached its limit for a failure,
 * loses calls without an id, and fails over a finished response that doesn't repeat what was said. Notes on the way what
 * the model has said, in its own items.
 */
export async function* mendedEvents(
  stream: AsyncIterable<ResponseStreamEvent>,
  { watch, notes, freshId }: { watch: RequestWatch; notes: AnswerNotes; freshId: (id?: string) => string },
): AsyncGenerator<ResponseStreamEvent> {
  const callIds = new Map<string, string>()
  const done: Item[] = []
  const split = createThoughtSplitter()
  let hasThoughts = false
  let lastText: TextDelta | undefined

  /** By its own id, or by its place where it has none. */
  const keyOf = (id: string | undefined, index: number) => id || `fc_${index}`
  const callIdOf = (key: string, given?: string) => {
    const known = callIds.get(key) ?? freshId(given)
    callIds.set(key, known)
    return known
  }
  const mended = (item: Item, index: number): Item =>
    item.type === 'function_call'
      ? { ...item, id: keyOf(item.id, index), call_id: callIdOf(keyOf(item.id, index), item.call_id) }
      : item

  function* spoken(event: TextDelta, isLast = false): Generator<ResponseStreamEvent> {
    const { thought, said } = split(event.delta, isLast)
    hasThoughts ||= thought !== ''
    lastText = event
    if (thought) yield { ...event, type: 'response.reasoning_text.delta', delta: thought }
    if (said) yield { ...event, delta: said }
  }

  for await (const event of stream) {
    const { type } = event
    if (type === 'response.output_item.added' || type === 'response.output_item.done') {
      const item = mended(event.item, event.output_index)
      if (item.type === 'function_call') notes.argsTexts.set(item.call_id, item.arguments)
      if (type === 'response.output_item.done') done.push(event.item)
      yield { ...event, item }
    } else if (
      type === 'response.function_call_arguments.delta' ||
      type === 'response.function_call_arguments.done'
    ) {
      const item_id = keyOf(event.item_id, event.output_index)
      const callId = callIdOf(item_id)
      const before = notes.argsTexts.get(callId) ?? ''
      notes.argsTexts.set(callId, 'delta' in event ? before + event.delta : event.arguments)
      yield { ...event, item_id }
    } else if (type === 'response.output_text.delta') {
      yield* spoken(event)
    } else if (type === 'response.refusal.delta') {
      // Declining is an answer, too.
      yield* spoken({ ...event, type: 'response.output_text.delta', logprobs: [] })
    } else if (type === 'response.content_part.added' || type === 'response.content_part.done') {
      if (event.part.type === 'output_text' && !hasThoughts) yield event
    } else if (type === 'response.completed' || type === 'response.incomplete') {
      if (lastText) yield* spoken({ ...lastText, delta: '' }, true)
      const { response } = event
      const output: Item[] = response.output?.length ? response.output : done
      watch.finishReason = finishReasonOf(response)
      notes.usage = response.usage
      const items = output.map(mended)
      if (watch.finishReason === 'stop' && !hasThoughts) notes.items = replayable(output, items)
      const heard = hasThoughts ? items.filter((item) => item.type !== 'message') : items
      yield { ...event, type: 'response.completed', response: { ...response, output: heard } }
      return
    } else {
      yield event
      if (type === 'response.failed' || type === 'error') return
    }
  }
  const incomplete = new Error('The answer broke off before its end.')
  throw Object.assign(incomplete, { code: 'provider_stream_incomplete' })
}

function finishReasonOf({ status, incomplete_details: details }: Response): string {
  if (details?.reason === 'content_filter') return 'content_filter'
  return details?.reason || status === 'incomplete' ? 'length' : 'stop'
}

/**
 * An answer as it goes back to its model. Reasoning counts only sealed and with what came of it; where it has to stay
 * away, what followed must not name it. Undefined when a call can't be read: then the stored words stand for all of it.
 */
function replayable(output: readonly Item[], items: readonly Item[]): ProviderItem[] | undefined {
  if (items.some((item) => item.type === 'function_call' && !isRecord(parsedJson(item.arguments))))
    return undefined
  const isSent = items.map(({ type, ...item }, index) => {
    if (type !== 'reasoning') return type === 'message' || type === 'function_call'
    const next = items[index + 1]?.type
    return Boolean('encrypted_content' in item && item.encrypted_content && next && next !== 'reasoning')
  })
  const isWhole = isSent.every(Boolean)
  return items.flatMap((item, index) => {
    if (!isSent[index]) return []
    const { id: _, ...nameless } = item
    return [isWhole && output[index]?.id ? item : nameless] as ProviderItem[]
  })
}
