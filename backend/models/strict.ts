import { isRecord, parsedJson } from '../../shared/json.ts'
import type { ChatMessage } from './script.ts'

const ROLES = ['system', 'developer', 'user', 'assistant', 'tool']

/**
 * Why a real server would refuse these messages. One is lenient here, another there; a request that passes all of this
 * passes everywhere.
 */
export function refusalOf(messages: unknown): string | undefined {
  if (!Array.isArray(messages) || !messages.length) return 'messages: expected a list'
  let waiting = new Set<string>()
  const used = new Set<string>()
  for (const [at, message] of (messages as ChatMessage[]).entries()) {
    const where = `messages[${at}]`
    if (!ROLES.includes(message.role)) return `${where}: unknown role "${message.role}"`
    if (message.role === 'tool') {
      if (!waiting.delete(message.tool_call_id ?? '')) {
        return `${where}: no call with the id "${message.tool_call_id}" is waiting for a result`
      }
      if (typeof message.content !== 'string') return `${where}: a result must be a text`
      continue
    }
    if (waiting.size) {
      return `${where}: an assistant message with calls must be followed by a result for each of them: ${[...waiting].join(', ')}`
    }
    const calls = message.tool_calls ?? []
    if (!calls.length && !message.content?.length) return `${where}: empty content`
    for (const call of calls) {
      if (used.has(call.id)) return `${where}: the call id "${call.id}" is used twice`
      used.add(call.id)
      // Chat templates of local models parse them.
      if (!isObjectText(call.function.arguments))
        return `${where}: the arguments of "${call.id}" are not an object`
    }
    waiting = new Set(calls.map((call) => call.id))
  }
  if (waiting.size) return `calls without a result: ${[...waiting].join(', ')}`
  if ((messages as ChatMessage[]).at(-1)?.role === 'assistant')
    return 'the last message must come from the user or a tool'
  return undefined
}

function isObjectText(text: string): boolean {
  return isRecord(parsedJson(text))
}
