import { isRecord, parsedJson } from '../../shared/json.ts'
import type { ChatMessage, ModelRequest } from './script.ts'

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
      // Models that keep what a request marks take a list, too.
      const isMarked = JSON.stringify(message.content ?? '').includes('"prompt_cache_breakpoint"')
      if (typeof message.content !== 'string' && !isMarked) return `${where}: a result must be a text`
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
/** In a schema any other word is refused by at least one real server, with the whole request. */
const TAKEN_WORDS = [
  'type',
  'description',
  'enum',
  'properties',
  'required',
  'items',
  'anyOf',
  'additionalProperties',
]

type Schema = Record<string, unknown>

/** Why a real server would refuse the tools of a request, or the form that it wants its answer in. */
export function schemasRefusalOf({
  tools = [],
  response_format: format,
  text,
}: ModelRequest): string | undefined {
  for (const tool of tools as { function?: Schema }[]) {
    // The two interfaces differ in where they put it.
    const { name, description, parameters, strict } = tool.function ?? (tool as Schema)
    const where = `Invalid schema for function '${String(name)}'`
    if (!NAME.test(String(name))) return `Invalid name of a function: '${String(name)}'`
    if (String(description).length > MAX_DESCRIPTION) return `${where}: its description is too long`
    if (!isRecord(parameters) || parameters.type !== 'object')
      return `${where}: schema must be a JSON Schema of 'type: "object"'`
    const fault = faultIn(parameters, strict === true)
    if (fault) return `${where}: ${fault}`
  }
  const wanted = format?.json_schema ?? text?.format
  const fault = wanted?.schema && faultIn(wanted.schema, wanted.strict === true)
  return fault && `Invalid schema for response_format: ${fault}`
}

function faultIn(schema: unknown, isStrict: boolean): string | undefined {
  if (!isRecord(schema)) return undefined
  const word = Object.keys(schema).find((name) => !TAKEN_WORDS.includes(name))
  if (word) return `'${word}' is not permitted`
  const { type, properties = {}, required = [], items, anyOf = [], additionalProperties: others } = schema
  const fields = Object.keys(properties as Schema)
  if (isStrict && type === 'object' && others !== false)
    return "'additionalProperties' is required to be supplied and to be false"
  const missing = fields.find((name) => isStrict && !(required as string[]).includes(name))
  if (missing) return `'required' must include every key in properties: '${missing}' is missing`
  const inner = [...Object.values(properties as Schema), items, others, ...(anyOf as unknown[])]
  return inner.map((one) => faultIn(one, isStrict)).find(Boolean)
}

function isObjectText(text: string): boolean {
  return isRecord(parsedJson(text))
}
