import type { ChatCompletionCreateParams } from 'openai/resources/chat/completions/completions'
import type { ResponseCreateParams, ResponseInput } from 'openai/resources/responses/responses'

/** From this model on a provider keeps what a request marks, instead of guessing. */
const FIRST_WITH_MARKS = [5, 6] as const

export function supportsExplicitCache(modelId: string): boolean {
  const [, major, minor = '0'] = /(?:^|\/)gpt-(\d+)(?:\.(\d+))?/.exec(modelId) ?? []
  const [firstMajor, firstMinor] = FIRST_WITH_MARKS
  return Number(major) > firstMajor || (Number(major) === firstMajor && Number(minor) >= firstMinor)
}

type Request = ChatCompletionCreateParams
type Message = Request['messages'][number]

/**
 * Marks up to where the next request will begin like this one: the system prompt, the first message and the latest two.
 * The last `passing` messages differ from request to request, and nothing is kept behind them.
 */
export function withCacheMarks<T extends Request>(request: T, passing: number): T {
  if (!supportsExplicitCache(request.model)) return request
  const { messages } = request
  const lasting = messages.length - passing
  const places = messages.flatMap(({ role }, index) => {
    // Results of one answer are kept together.
    const isEnd = role === 'user' || (role === 'tool' && messages[index + 1]?.role !== 'tool')
    return isEnd && index < lasting ? index : []
  })
  const marked = new Set([0, ...places.slice(0, 1), ...places.slice(-2)])
  return {
    ...request,
    messages: messages.map((message, index) => (marked.has(index) ? withMessageMark(message) : message)),
    prompt_cache_options: { mode: 'explicit' },
  }
}

type ResponsesRequest = Omit<ResponseCreateParams, 'stream'>

/** The same with Responses, where the instructions have to become a message to be marked. */
export function withResponsesCacheMarks(request: ResponsesRequest, passing: number): ResponsesRequest {
  const { input, instructions, ...others } = request
  if (!supportsExplicitCache(String(request.model)) || !Array.isArray(input)) return request
  const items: ResponseInput = instructions
    ? [{ role: 'developer', content: [{ type: 'input_text', text: instructions }] }, ...input]
    : input
  const lasting = items.length - passing
  const places = items.flatMap((item, index) => {
    const isResult = item.type === 'function_call_output'
    const isEnd = isResult ? items[index + 1]?.type !== item.type : 'role' in item && item.role === 'user'
    return isEnd && index < lasting ? index : []
  })
  const marked = new Set([0, ...places.slice(0, 1), ...places.slice(-2)])
  return {
    ...others,
    input: items.map((item, index) => (marked.has(index) ? withItemMark(item) : item)),
    prompt_cache_options: { mode: 'explicit' },
  } as ResponsesRequest
}

function withItemMark(item: ResponseInput[number]): ResponseInput[number] {
  if (item.type === 'function_call_output')
    return { ...item, output: withMark(item.output, 'input_text') as typeof item.output }
  if (!('role' in item) || item.role === 'assistant' || !('content' in item)) return item
  return { ...item, content: withMark(item.content, 'input_text') } as typeof item
}

function withMessageMark(message: Message): Message {
  const { role, content } = message
  if (role === 'assistant' || !content) return message
  return { ...message, content: withMark(content, 'text') } as Message
}

function withMark(content: string | readonly object[], type: 'text' | 'input_text'): object[] {
  const blocks = typeof content === 'string' ? [{ type, text: content }] : content
  const last = blocks.findLastIndex((block) => 'type' in block && block.type === type)
  return blocks.map((block, index) =>
    index === last ? { ...block, prompt_cache_breakpoint: { mode: 'explicit' } } : block,
  )
}
