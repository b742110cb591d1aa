import type { ChatCompletionCreateParams } from 'openai/resources/chat/completions/completions'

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
    messages: messages.map((message, index) => (marked.has(index) ? withMark(message) : message)),
    prompt_cache_options: { mode: 'explicit' },
  }
}

function withMark(message: Message): Message {
  const { role, content } = message
  if (role === 'assistant' || !content) return message
  const blocks = typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content
  const last = blocks.findLastIndex(({ type }) => type === 'text')
  return {
    ...message,
    content: blocks.map((block, index) =>
      index === last ? { ...block, prompt_cache_breakpoint: { mode: 'explicit' } } : block,
    ),
  } as Message
}
