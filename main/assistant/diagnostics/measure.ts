/*
 * Sizes up a request by adding each message's JSON bytes to the part that its role or type belongs
 * to. Instructions and tool declarations are measured whole, before that loop.
 */
import { isRecord } from '../../../shared/json.ts'
import { pauseEvery } from '../../runtime/index.ts'

/** How many bytes each kind of content takes in a request, as JSON. */
export interface RequestParts {
  /**
   * The recorder takes both counts out by name and sums the rest as bytes, so another count added
   * here must be taken out there too.
   */
  messageCount: number
  toolCount: number
  instructionsBytes: number
  systemBytes: number
  userBytes: number
  assistantBytes: number
  toolResultBytes: number
  toolDeclarationsBytes: number
  otherInputBytes: number
}

/** Of either kind of request, while everything else has its turn. */
export async function measureRequestParts(fields: Readonly<Record<string, unknown>>): Promise<RequestParts> {
  const pause = pauseEvery(4)
  const { messages, input, instructions, tools = fields.functions } = fields
  const said = [messages, input].find(Array.isArray) ?? []
  // A plain string counts as one user message, its JSON wrapper included.
  const items: readonly unknown[] = typeof input === 'string' ? [{ role: 'user', content: input }] : said
  const parts: RequestParts = {
    messageCount: items.length,
    toolCount: Array.isArray(tools) ? tools.length : 0,
    instructionsBytes: bytesOf(instructions),
    systemBytes: 0,
    userBytes: 0,
    assistantBytes: 0,
    toolResultBytes: 0,
    toolDeclarationsBytes: bytesOf(tools),
    otherInputBytes: 0,
  }
  for (const item of items) {
    parts[partOf(item)] += bytesOf(item)
    await pause()
  }
  return parts
}

/**
 * JSON.stringify returns undefined for undefined, and byteLength would throw on that. The text é
 * takes 4 bytes: two for the letter, two for its quotes.
 */
export const bytesOf = (value: unknown): number =>
  value === undefined ? 0 : Buffer.byteLength(JSON.stringify(value))

const PARTS = {
  system: 'systemBytes',
  developer: 'systemBytes',
  user: 'userBytes',
  assistant: 'assistantBytes',
  function_call: 'assistantBytes',
  tool: 'toolResultBytes',
  function_call_output: 'toolResultBytes',
} as const

function partOf(item: unknown): (typeof PARTS)[keyof typeof PARTS] | 'otherInputBytes' {
  const { role, type } = isRecord(item) ? item : {}
  // Role goes before type: a function_call_output without a role is found by its type.
  const known = [role, type].find((name) => typeof name === 'string' && name in PARTS)
  return known ? PARTS[known as keyof typeof PARTS] : 'otherInputBytes'
}
