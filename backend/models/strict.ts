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

const NAME = /^[\w-]{1,64}$/
const MAX_DESCRIPTION = 1024
/** What at least one real server refuses anywhere in a tool, with the whole request. */
const REFUSED_WORDS = [
  'propertyNames',
  'pattern',
  'format',
  'default',
  'const',
  'minLength',
  'maxLength',
  '$ref',
]

/** Why a real server would refuse these tools. */
export function toolsRefusalOf(tools: unknown): string | undefined {
  for (const tool of (tools ?? []) as { function?: Record<string, unknown> }[]) {
    // The two interfaces differ in where they put it.
    const { name, description, parameters } = tool.function ?? (tool as Record<string, unknown>)
    const where = `Invalid schema for function '${String(name)}'`
    if (!NAME.test(String(name))) return `Invalid name of a function: '${String(name)}'`
    if (String(description).length > MAX_DESCRIPTION) return `${where}: its description is too long`
    if (!isRecord(parameters) || parameters.type !== 'object')
      return `${where}: schema must be a JSON Schema of 'type: "object"'`
    const word = refusedWordIn(parameters)
    if (word) return `${where}: '${word}' is not permitted`
  }
  return undefined
}

function refusedWordIn(schema: unknown): string | undefined {
  if (Array.isArray(schema)) return schema.map(refusedWordIn).find(Boolean)
  if (!isRecord(schema)) return undefined
  const { properties, enum: _, ...rules } = schema
  const refused = REFUSED_WORDS.find((word) => word in rules)
  return (
    refused ?? [...Object.values(rules), ...Object.values(properties ?? {})].map(refusedWordIn).find(Boolean)
  )
}

function isObjectText(text: string): boolean {
  return isRecord(parsedJson(text))
}
