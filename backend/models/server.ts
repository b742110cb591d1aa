import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import { chatEvents, wholeChatAnswer } from './chat.ts'
import { responsesEvents, responsesMessages } from './responses.ts'
import type { Answer, ChatMessage, ModelRequest, ModelScript, SpokenAnswer } from './script.ts'
import { refusalOf } from './strict.ts'

export interface AskedRequest {
  body: ModelRequest
  messages: ChatMessage[]
  refusal?: string
  /** When it came, and when its answer was complete: milliseconds on the clock of `performance`. */
  arrivedAt: number
  answeredAt?: number
}

export interface ModelServer {
  /** What an author enters as the address of the provider. */
  url: string
  requests: readonly AskedRequest[]
  close(): Promise<void>
}

/** A model that says what a script tells it, behind the addresses of real ones, and as strict as they are. */
export async function startModelServer(script: ModelScript, port = 0): Promise<ModelServer> {
  const requests: AskedRequest[] = []
  let answers = 0
  let asides = 0

  function answerTo(messages: ChatMessage[], body: ModelRequest): Answer | undefined {
    if (!body.tools?.length && script.asides) return script.asides[asides++]
    return typeof script.answers === 'function' ? script.answers(messages, body) : script.answers[answers++]
  }

  async function respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const arrivedAt = performance.now()
    const refuse = (status: number, message: string) =>
      sendJson(response, status, {
        error: { message, type: 'invalid_request_error', param: null, code: null },
      })
    if (request.url === '/v1/models')
      return sendJson(response, 200, { object: 'list', data: [{ id: 'scripted', object: 'model' }] })
    const isResponses = request.url === '/v1/responses'
    if (!isResponses && request.url !== '/v1/chat/completions')
      return refuse(404, `Unknown address ${request.url}`)
    const key = request.headers.authorization?.replace('Bearer ', '')
    if (!key) return refuse(401, 'You did not provide an API key.')
    const body = parsed(await textOf(request))
    if (!body) return refuse(400, 'The body is not JSON.')

    const messages = isResponses ? responsesMessages(body.input) : (body.messages ?? [])
    const asked: AskedRequest = { body, messages, refusal: refusalOf(messages), arrivedAt }
    requests.push(asked)
    if (asked.refusal) return refuse(400, asked.refusal)
    const answer = answerTo(messages, body)
    if (!answer) return refuse(400, 'The script has no further answer.')
    if (answer.status) {
      const failure = answer.body ?? { error: { message: 'scripted failure' } }
      return sendJson(response, answer.status, failure, answer.headers, key)
    }
    const spoken: SpokenAnswer = {
      ...answer,
      calls: (answer.calls ?? []).map((call) => ({ ...call, args: printed(call.args, messages) })),
    }
    if (!body.stream && !isResponses) return sendJson(response, 200, wholeChatAnswer(spoken, body))
    if (await stream(response, spoken, body, isResponses)) asked.answeredAt = performance.now()
  }

  const server = createServer((request, response) => {
    respond(request, response).catch((error: unknown) => {
      if (response.headersSent) response.destroy()
      else sendJson(response, 500, { error: { message: String(error) } })
    })
  })
  await new Promise<void>((ready) => server.listen(port, '127.0.0.1', ready))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    requests,
    close() {
      server.closeAllConnections()
      return new Promise((done) => server.close(() => done()))
    },
  }
}

/** True when the whole answer was sent. */
async function stream(
  response: ServerResponse,
  answer: SpokenAnswer,
  body: ModelRequest,
  isResponses: boolean,
): Promise<boolean> {
  response.writeHead(200, { 'content-type': 'text/event-stream', ...answer.headers })
  response.flushHeaders()
  let pieces = 0
  for (const { event, isPiece } of (isResponses ? responsesEvents : chatEvents)(answer, body)) {
    if (answer.cutAfter === pieces) {
      if (answer.endsQuietly) response.end()
      else response.destroy()
      return false
    }
    if (isPiece) pieces++
    if (isPiece && answer.pauseMs) await pause(answer.pauseMs)
    const name = isResponses && typeof event === 'object' ? `event: ${String(event.type)}\n` : ''
    const data = typeof event === 'string' ? event : JSON.stringify(event)
    await new Promise((written) => response.write(`${name}data: ${data}\n\n`, written))
    if (response.destroyed) return false
  }
  if (!answer.staysOpen) response.end()
  return true
}

function sendJson(
  response: ServerResponse,
  status: number,
  body: unknown,
  headers: Record<string, string> = {},
  key = '',
): void {
  const text = typeof body === 'string' ? body : JSON.stringify(body)
  response.writeHead(status, { 'content-type': 'application/json', ...headers })
  response.end(text.replaceAll('$key', key))
}

async function textOf(request: IncomingMessage): Promise<string> {
  const pieces: Buffer[] = []
  for await (const piece of request) pieces.push(piece as Buffer)
  return Buffer.concat(pieces).toString('utf8')
}

function parsed(text: string): ModelRequest | undefined {
  try {
    return JSON.parse(text) as ModelRequest
  } catch {
    return undefined
  }
}

/** `{ "$result": "find_documents.items.0.read" }` in arguments becomes that part of the tool's latest result. */
function printed(args: unknown, messages: readonly ChatMessage[]): string {
  if (typeof args === 'string') return args
  const names = new Map(
    messages.flatMap((message) => message.tool_calls ?? []).map((call) => [call.id, call.function.name]),
  )
  return JSON.stringify(args, (_key, value: unknown) => {
    const path = (value as { $result?: unknown } | null)?.$result
    if (typeof path !== 'string') return value
    const [tool, ...members] = path.split('.')
    const latest = messages.findLast(
      (message) => message.role === 'tool' && names.get(message.tool_call_id ?? '') === tool,
    )
    if (typeof latest?.content !== 'string') throw new Error(`No result of ${tool} yet`)
    return members.reduce<unknown>(
      (part, member) => (part as Record<string, unknown> | undefined)?.[member],
      JSON.parse(latest.content),
    )
  })
}
