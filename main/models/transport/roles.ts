import { parsedJson } from '../../../shared/json.ts'

/** A message as it goes over the line. */
export interface ChatRecord {
  role: string
  content?: string | { type: string; text?: string }[] | null
  tool_calls?: { id: string; function: { name: string; arguments: string } }[]
  tool_call_id?: string
  reasoning_content?: string
}

/** For models that know no instructions of the program's: they open the author's first message. */
export function withoutSystem(messages: readonly ChatRecord[]): ChatRecord[] {
  const [first, ...rest] = messages
  return first?.role === 'system' ? merged([{ ...first, role: 'user' }, ...rest]) : [...messages]
}

/**
 * One message for each turn of the conversation. What the author or the program says behind the results of tools joins
 * the last of them, since many models expect an answer there.
 */
export function alternating(messages: readonly ChatRecord[]): ChatRecord[] {
  const turns: ChatRecord[] = []
  for (const message of merged(messages)) {
    const last = turns.at(-1)
    if (message.role === 'user' && last?.role === 'tool') turns.splice(-1, 1, joined(last, message))
    else turns.push(message)
  }
  return turns
}

/** For models that call one tool at a time: an answer with several calls becomes several answers. */
export function oneByOne(messages: readonly ChatRecord[]): ChatRecord[] {
  return messages.flatMap((message, at) => {
    if (message.role === 'tool') return []
    const { tool_calls: calls, ...said } = message
    if (!calls?.length) return [message]
    const results = messages.slice(at + 1, at + 1 + calls.length)
    return calls.flatMap((call, index) => [
      { ...said, content: index ? null : (said.content ?? null), tool_calls: [call] },
      ...results.filter((result) => result.tool_call_id === call.id),
    ])
  })
}

/** For models whose conversations have only two sides: calls and results become what these sides say. */
export function spelledOut(messages: readonly ChatRecord[]): ChatRecord[] {
  const names = new Map<string, string>()
  return merged(
    messages.map((message) => {
      if (message.role === 'tool') {
        const tool = names.get(message.tool_call_id ?? '')
        const response = { tool_response: { tool, content: textOf(message) } }
        return { role: 'user', content: JSON.stringify(response) }
      }
      const { tool_calls: calls, ...said } = message
      if (!calls?.length) return message
      for (const call of calls) names.set(call.id, call.function.name)
      const spelled = calls.map(({ function: { name, arguments: args } }) =>
        JSON.stringify({ tool_call: { name, arguments: parsedJson(args) ?? args } }),
      )
      return { ...said, content: [textOf(message), ...spelled].filter(Boolean).join('\n') }
    }),
  )
}

function merged(messages: readonly ChatRecord[]): ChatRecord[] {
  const turns: ChatRecord[] = []
  for (const message of messages) {
    const last = turns.at(-1)
    const isSameSide = last?.role === message.role && message.role !== 'tool' && !last.tool_calls
    if (last && isSameSide) turns.splice(-1, 1, joined(last, message))
    else turns.push(message)
  }
  return turns
}

/** Pictures keep their place between the texts. */
function joined(before: ChatRecord, after: ChatRecord): ChatRecord {
  const hasPictures = [before, after].some(({ content }) => Array.isArray(content))
  const content = hasPictures
    ? [...partsOf(before), ...partsOf(after)]
    : [textOf(before), textOf(after)].filter(Boolean).join('\n\n')
  return { ...after, ...before, content, ...(after.tool_calls && { tool_calls: after.tool_calls }) }
}

const partsOf = ({ content }: ChatRecord) =>
  Array.isArray(content) ? content : content ? [{ type: 'text', text: content }] : []
const textOf = (message: ChatRecord): string =>
  partsOf(message)
    .map(({ text }) => text ?? '')
    .join('')
