/*
 * Answers requests from a script instead of a model. Both interfaces take one path: the body is
 * parsed, brought into chat form, checked and recorded, and only then is an answer taken from the
 * script, so a refused request uses up none of the ordinary answers. The arguments of its calls
 * are turned into text before the answer goes out whole or as a stream of events. The counters and
 * the list of requests belong to one created model and last as long as it does.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { parsedJson } from '../../shared/json.ts'
import { BROKEN_OFF, type HttpAnswer } from '../http.ts'
import { chatEvents, wholeChatAnswer } from './chat.ts'
import { type Provider, PROVIDERS } from './providers.ts'
import { itemsRefusalOf, responsesEvents, responsesMessages, wholeResponse } from './responses.ts'
import type { Answer, ChatMessage, ModelRequest, ModelScript, SpokenAnswer } from './script.ts'
import { refusalOf, schemasRefusalOf } from './strict.ts'

export interface AskedRequest {
  /**
   * The body is kept as it came; `messages` has the chat form for either interface.
   */
  body: ModelRequest
  messages: ChatMessage[]
  refusal?: string
  /** When it came, and when its answer was complete: milliseconds on the clock of `performance`. */
  arrivedAt: number
  /**
   * Set only for a stream that was read to its end; refusals and whole answers leave it undefined.
   */
  answeredAt?: number
}

interface ScriptedModel {
  requests: readonly AskedRequest[]
  /** Answers what was sent to an address below "/v1/". It arrived before its body had been read. */
  ask(path: string, body: string, key: string, arrivedAt?: number): HttpAnswer
}

/** A conversation is named beside its answers; who scripts only these need not count with it. */
const TITLE = /"(?:Write a short title for this conversation|给这段对话起一个简短的标题)/
/** Some servers know only the two oldest kinds. */
const UNREAD_PICTURE = /"data:image\/(?!png|jpeg)/
/** What a model says that finds none: the conversation keeps its first words as its name. */
const NO_TITLE = '""'

export function createScriptedModel(script: ModelScript): ScriptedModel {
  const requests: AskedRequest[] = []
  const provider: Provider | undefined = script.provider && PROVIDERS[script.provider]
  // Counted apart from `asides`, so a summary between two turns doesn't shift the answers.
  let answers = 0
  let asides = 0

  function answerTo(messages: ChatMessage[], body: ModelRequest): Answer | undefined {
    // Without `asides` in the script, a request without tools takes the next ordinary answer. Past
    // the end of a list the result is undefined, which `ask` refuses.
    if (!body.tools?.length && script.asides) return script.asides[asides++]
    return typeof script.answers === 'function' ? script.answers(messages, body) : script.answers[answers++]
  }

  return {
    requests,
    ask(path, text, key, arrivedAt = performance.now()) {
      const readAt = performance.now()
      if (path === 'models') return json(200, { object: 'list', data: [{ id: 'scripted', object: 'model' }] })
      const isResponses = path === 'responses'
      if (!isResponses && path !== 'chat/completions') return refuse(404, `Unknown address ${path}`)
      const body = parsedJson(text) as ModelRequest | undefined
      if (!body) return refuse(400, 'The body is not JSON.')

      // Takes the title out of the script's own list, even if the request is refused further down.
      // Undefined means that no title was asked for.
      const title = TITLE.test(text) ? (script.titles?.shift() ?? NO_TITLE) : undefined
      const messages = isResponses ? responsesMessages(body.input) : (body.messages ?? [])
      // The first reason wins, from the general to the particular. An unread picture keeps the
      // provider from being asked, and `|| undefined` turns its `false` into no refusal.
      const refusal =
        (isResponses ? itemsRefusalOf(body) : undefined) ??
        refusalOf(messages) ??
        schemasRefusalOf(body) ??
        (UNREAD_PICTURE.test(text) ? 'Failed to load image' : provider?.refuses(body) || undefined)
      const asked: AskedRequest = { body, messages, refusal, arrivedAt }
      // Refused requests are recorded too; a request for a title that the script doesn't provide
      // is not.
      if (title !== NO_TITLE) requests.push(asked)
      if (refusal) return refuse(400, refusal)
      const answer =
        title === undefined ? answerTo(messages, body) : typeof title === 'string' ? { text: [title] } : title
      if (!answer) return refuse(400, 'The script has no further answer.')
      if (answer.status) {
        const failure = answer.body ?? { error: { message: 'scripted failure' } }
        return json(answer.status, failure, answer.headers, key)
      }
      const spoken: SpokenAnswer = {
        ...answer,
        provider,
        calls: (answer.calls ?? []).map((call) => ({ ...call, args: printed(call.args, messages) })),
      }
      // Goes out at once: `after` and the pauses take effect only in a stream.
      if (!body.stream) return json(200, (isResponses ? wholeResponse : wholeChatAnswer)(spoken, body))
      const spentMs = performance.now() - readAt
      return {
        status: 200,
        headers: { 'content-type': 'text/event-stream', ...answer.headers },
        // Runs only as the body is read, so `after` is awaited at that time and not inside `ask`.
        async *body(reader) {
          await spoken.after
          yield* piecesOf(spoken, body, isResponses, reader, spentMs)
          asked.answeredAt = performance.now()
          // The time of the answer is already set, so holding the connection open doesn't count
          // towards it.
          if (spoken.staysOpen) await new Promise((gone) => reader.addEventListener('abort', gone))
        },
      }
    },
  }
}

async function* piecesOf(
  answer: SpokenAnswer,
  body: ModelRequest,
  isResponses: boolean,
  reader: AbortSignal,
  /** By looking through the request: this stand-in's own work, and so a part of the first pause. */
  spentMs: number,
): AsyncGenerator<string | typeof BROKEN_OFF> {
  let pieces = 0
  for (const { event, isPiece } of (isResponses ? responsesEvents : chatEvents)(answer, body)) {
    // Looked at before each event: with 2, the event after the second piece is no longer sent,
    // whatever its kind, and with 0 nothing is. Undefined never equals the count.
    if (answer.cutAfter === pieces) {
      if (!answer.endsQuietly) yield BROKEN_OFF
      return
    }
    if (isPiece) pieces++
    if (isPiece && answer.pauseMs) {
      // With a pause of 50 and 8 already spent, the first wait is 42 and the later ones 50. The
      // signal ends a wait when the reader has gone.
      await pause(Math.max(0, answer.pauseMs - spentMs), undefined, { signal: reader })
      spentMs = 0
    }
    // Only Responses events get a line with their name; the text `[DONE]` goes out without quotes.
    const name = isResponses && typeof event === 'object' ? `event: ${String(event.type)}\n` : ''
    yield `${name}data: ${typeof event === 'string' ? event : JSON.stringify(event)}\n\n`
  }
}

export const refuse = (status: number, message: string, code: string | null = null): HttpAnswer =>
  json(status, { error: { message, type: 'invalid_request_error', param: null, code } })

function json(status: number, body: unknown, headers: Record<string, string> = {}, key = ''): HttpAnswer {
  const text = typeof body === 'string' ? body : JSON.stringify(body)
  return {
    status,
    headers: { 'content-type': 'application/json', ...headers },
    body: text.replaceAll('$key', key),
  }
}

/** `{ "$result": "find_documents.items.0.read" }` in arguments becomes that part of the tool's latest result. */
function printed(args: unknown, messages: readonly ChatMessage[]): string {
  if (typeof args === 'string') return args
  // A tool's message has only the id of its call, so the name has to come from the calls before
  // it.
  const names = new Map(
    messages.flatMap((message) => message.tool_calls ?? []).map((call) => [call.id, call.function.name]),
  )
  // Called for every value at any depth. `list_chapters.items.0.ref` gives the tool
  // `list_chapters` and the members `items`, `0` and `ref`, where `0` picks from the list.
  return JSON.stringify(args, (_key, value: unknown) => {
    const path = (value as { $result?: unknown } | null)?.$result
    if (typeof path !== 'string') return value
    const [tool, ...members] = path.split('.')
    const latest = messages.findLast(
      (message) => message.role === 'tool' && names.get(message.tool_call_id ?? '') === tool,
    )
    // Thrown while the answer is being prepared, so the server reports a 500 before any piece is
    // sent.
    if (typeof latest?.content !== 'string') throw new Error(`No result of ${tool} yet`)
    // After a crash, a line before it says that the call has run.
    const result = latest.content.replace(/^[^[{].*\n/, '')
    // A member that doesn't exist gives undefined, and JSON then leaves that argument out of its
    // object.
    return members.reduce<unknown>(
      (part, member) => (part as Record<string, unknown> | undefined)?.[member],
      JSON.parse(result),
    )
  })
}
