import { createHash } from 'node:crypto'
import type { ChatRecord } from './roles.ts'

/** For models that think and refuse an answer without a thought, also one of another model. Some take an empty one for none. */
export const thinkingAloud = (messages: readonly ChatRecord[]): ChatRecord[] =>
  messages.map((message) =>
    message.role === 'assistant' && !message.reasoning_content
      ? { ...message, reasoning_content: ' ' }
      : message,
  )

/** What such a server takes for the seal of a call that its model has not made itself. */
const STAND_IN = { google: { thought_signature: 'skip_thought_signature_validator' } }

export const withStandInSeals = (messages: readonly ChatRecord[]): ChatRecord[] =>
  messages.map(({ tool_calls: calls, ...message }) =>
    calls ? { ...message, tool_calls: calls.map((call) => ({ extra_content: STAND_IN, ...call })) } : message,
  )

const SHORT_ID = /^[a-z\d]{9}$/i
const shortId = (id: string) =>
  SHORT_ID.test(id) ? id : createHash('sha256').update(id).digest('hex').slice(0, 9)

/** For models that know only ids like their own, when another one has made the calls. */
export const withShortIds = (messages: readonly ChatRecord[]): ChatRecord[] =>
  messages.map((message) => ({
    ...message,
    ...(message.tool_calls && {
      tool_calls: message.tool_calls.map((call) => ({ ...call, id: shortId(call.id) })),
    }),
    ...(message.tool_call_id && { tool_call_id: shortId(message.tool_call_id) }),
  }))

/** Without the places up to which a server should remember what it has read. */
export const withoutMarks = <Message extends { content?: unknown }>(
  messages: readonly Message[],
): Message[] =>
  messages.map((message) =>
    Array.isArray(message.content)
      ? {
          ...message,
          content: (message.content as object[]).map((part) => ({
            ...part,
            prompt_cache_breakpoint: undefined,
          })),
        }
      : message,
  )

/** A picture that a server can't read would end its conversation for good: every later request holds it, too. */
export const picturesInWords = (messages: readonly ChatRecord[]): ChatRecord[] =>
  messages.map((message) => ({
    ...message,
    ...(Array.isArray(message.content) && {
      content: message.content.map((part) =>
        part.type === 'text' ? part : { type: 'text', text: '[A picture that you can not see]' },
      ),
    }),
  }))
