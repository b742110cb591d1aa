import type { ChatCompletionChunk } from 'openai/resources/chat/completions/completions'
import { isRecord } from '../../../shared/json.ts'
import type { ProviderItem } from './types.ts'

type Delta = ChatCompletionChunk.Choice.Delta
type CallDelta = NonNullable<Delta['tool_calls']>[number]

/** Some servers send a list of what a model thinks and says. Declining is an answer, too. */
export function wordsOf({ content, refusal }: Delta): { content?: string; reasoning_content?: string } {
  if (!Array.isArray(content)) return !content && refusal ? { content: refusal } : {}
  const parts = (content as unknown[]).filter(isRecord)
  const thought = textIn(parts.filter(({ type }) => type === 'thinking'))
  return {
    content: textIn(parts.filter(({ type }) => type !== 'thinking')),
    ...(thought && { reasoning_content: thought }),
  }
}

function textIn(part: unknown): string {
  if (Array.isArray(part)) return part.map(textIn).join('')
  if (isRecord(part)) return textIn(part.thinking ?? part.text)
  return typeof part === 'string' ? part : ''
}

/** Numbers the calls of an answer anew: some servers number all of them 0, or none. */
export function createCallNumbers(): (delta: CallDelta) => number {
  const open = new Map<number | undefined, { id?: string; number: number }>()
  let calls = 0
  return ({ index, id, function: called }) => {
    const current = open.get(index)
    if (current && !(id && called?.name && id !== current.id)) return current.number
    open.set(index, { id, number: calls })
    return calls++
  }
}

/** What a server has sealed of its model's thoughts. It refuses the calls of an answer that comes back without. */
interface Seals extends ProviderItem {
  reasoning_details: unknown[]
  calls: Record<string, unknown>
}

export function createSealKeeper(): (delta: Delta | undefined) => Seals[] | undefined {
  const kept: Seals = { type: 'message', reasoning_details: [], calls: {} }
  return (delta) => {
    const { reasoning_details: details } = (delta ?? {}) as { reasoning_details?: unknown }
    for (const piece of Array.isArray(details) ? (details as unknown[]) : [])
      kept.reasoning_details.push(...joined(kept.reasoning_details.pop(), piece))
    for (const { id, ...call } of delta?.tool_calls ?? [])
      if (id && 'extra_content' in call) kept.calls[id] = call.extra_content
    const isSealed = kept.reasoning_details.length > 0 || Object.keys(kept.calls).length > 0
    return isSealed ? [kept] : undefined
  }
}

/** The pieces of one thought become one again: it has to come back as the model had it. */
function joined(before: unknown, piece: unknown): unknown[] {
  if (before === undefined) return [piece]
  const isSame =
    isRecord(before) && isRecord(piece) && before.type === piece.type && before.index === piece.index
  const part = isSame ? ['text', 'summary'].find((name) => typeof piece[name] === 'string') : undefined
  return isSame && part
    ? [{ ...before, ...piece, [part]: textIn([before[part], piece[part]]) }]
    : [before, piece]
}

export function withSeals(message: object, items: unknown): object {
  const [kept] = (items ?? []) as Seals[]
  if (!kept) return message
  const { tool_calls: calls } = message as { tool_calls?: { id: string }[] }
  return {
    ...message,
    ...(kept.reasoning_details.length > 0 && { reasoning_details: kept.reasoning_details }),
    ...(calls && {
      tool_calls: calls.map((call) =>
        kept.calls[call.id] ? { ...call, extra_content: kept.calls[call.id] } : call,
      ),
    }),
  }
}
