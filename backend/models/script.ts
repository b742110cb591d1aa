import type { Provider, ProviderName } from './providers.ts'

/** What a scripted model says, answer by answer. */
export interface ModelScript {
  /** In order, or made from what was asked. */
  answers: Answer[] | ((messages: readonly ChatMessage[], body: ModelRequest) => Answer)
  /** For requests without tools, such as summaries. */
  asides?: Answer[]
  /** What it calls conversations. Without any it refuses to, and they go by their first words. */
  titles?: (string | Answer)[]
  /** Whose server it is: what that one refuses that others take, and how it speaks. */
  provider?: ProviderName
}

export interface Answer {
  text?: string[]
  reasoning?: string[]
  /** Arguments may be a text: then they are sent as they stand. An empty id is not sent at all, as some servers do. */
  calls?: { name: string; args: unknown; id?: string }[]
  finish?: 'stop' | 'length' | 'content_filter'
  /** `named`: what else a server says there, in its own words. */
  usage?: { input: number; output: number; cached?: number; named?: object }
  /** A failure. `$key` in its body becomes the key that was sent: providers quote it. */
  status?: number
  headers?: Record<string, string>
  body?: unknown
  /** Before each piece. */
  pauseMs?: number
  /** What has to be over before the first piece comes. */
  after?: Promise<unknown>
  /** After so many pieces the connection breaks. */
  cutAfter?: number
  /** With `cutAfter`: the body ends in good order instead, as behind some proxies. */
  endsQuietly?: true
  /** What the server breaks its answer off with. */
  failure?: { code?: string; type?: string; message: string }
  /** The server doesn't close when the answer has ended. */
  staysOpen?: true
  /** With Responses: without ids of items and without the output of the finished response, as from some servers. */
  isSparse?: true
}

/** An answer that calls one tool. */
export const callOf = (name: string, args: object): Answer => ({ calls: [{ name, args }] })

/** Among the arguments of a call: this part of a tool's latest result, as `list_chapters.items.0.ref`. */
export const resultOf = (path: string): object => ({ $result: path })

/** A message of Chat Completions, which is also how requests of the other interface are judged. */
export interface ChatMessage {
  role: string
  content?: string | { type: string; text?: string }[] | null
  tool_calls?: ChatCall[]
  tool_call_id?: string
  reasoning_content?: string
  reasoning_details?: object[]
}

interface ChatCall {
  id: string
  type?: 'function'
  function: { name: string; arguments: string }
  extra_content?: { google?: { thought_signature?: string } }
}

interface WantedForm {
  schema?: Record<string, unknown>
  strict?: boolean
}

export interface ModelRequest {
  model?: string
  messages?: ChatMessage[]
  input?: unknown
  include?: string[]
  instructions?: string
  max_tokens?: number
  max_completion_tokens?: number
  max_output_tokens?: number
  reasoning_effort?: string
  tools?: unknown[]
  stream?: boolean
  stream_options?: { include_usage?: boolean }
  response_format?: { type: string; json_schema?: WantedForm }
  text?: { format?: { type: string } & WantedForm }
}

/** An answer whose arguments are the texts that go over the line. */
export interface SpokenAnswer extends Omit<Answer, 'calls'> {
  calls: { name: string; args: string; id?: string }[]
  provider?: Provider
}

/** One event of a stream; the end of a piece is where an answer can be cut. */
export interface StreamedEvent {
  event: Record<string, unknown> | '[DONE]'
  isPiece?: boolean
}

export const usageOf = ({ usage }: SpokenAnswer) => ({ input: 10, output: 5, cached: 0, ...usage })
export const argumentPieces = (text: string): string[] => text.match(/[\s\S]{1,12}/g) ?? []
export const freshCallId = (): string => `call_${Math.random().toString(36).slice(2, 10)}`
