import type { IncomingMessage, ServerResponse } from 'node:http'
import { FORM_BYTES } from './limits.ts'
import { isFromAnotherUser } from './neighbours.ts'

export interface HttpAnswer {
  status: number
  headers?: Record<string, string>
  /** One that comes in pieces hears when its reader has gone. */
  body?: string | Uint8Array | ((reader: AbortSignal) => AsyncIterable<string | typeof BROKEN_OFF>)
}

/** In the place of a piece: here the connection breaks. */
export const BROKEN_OFF = Symbol('broken off')

/** Answers every path that begins with the key under which it stands; `rest` is what follows. */
type HttpRoutes = Record<string, (request: IncomingMessage, rest: string) => Promise<HttpAnswer>>

/**
 * The HTTP API. It answers only under its own address: a page elsewhere that points its own host name at this
 * machine is refused, no answer allows another origin to read it, and other users of this machine get none.
 */
export function createHttpApi(routes: HttpRoutes) {
  return (request: IncomingMessage, response: ServerResponse): void => {
    void answerTo(request, routes)
      .catch((error: unknown): HttpAnswer => {
        console.error('[backend] An HTTP request failed', error)
        return { status: 500 }
      })
      .then(({ headers, ...answer }) =>
        sendAnswer(response, {
          ...answer,
          headers: { 'cache-control': 'no-store', 'x-content-type-options': 'nosniff', ...headers },
        }),
      )
  }
}

export async function sendAnswer(
  response: ServerResponse,
  { status, headers, body }: HttpAnswer,
): Promise<void> {
  response.writeHead(status, headers)
  if (typeof body !== 'function') {
    response.end(body)
    return
  }
  response.flushHeaders()
  const reader = new AbortController()
  response.once('close', () => reader.abort())
  try {
    for await (const piece of body(reader.signal)) {
      if (piece === BROKEN_OFF) response.destroy()
      else await new Promise((written) => response.write(piece, written))
      if (response.destroyed) return
    }
    response.end()
  } catch (error) {
    if (!reader.signal.aborted) console.error('[backend] An answer broke off', error)
    response.destroy()
  }
}

async function answerTo(request: IncomingMessage, routes: HttpRoutes): Promise<HttpAnswer> {
  if (request.headers.host !== ownHost(request)) return { status: 421 }
  if (await isFromAnotherUser(request.socket)) return { status: 403 }
  const path = (request.url ?? '').split('?', 1)[0] ?? ''
  const start = Object.keys(routes).find((key) => path.startsWith(key))
  return start ? routes[start]!(request, path.slice(start.length)) : { status: 404 }
}

export function ownHost(request: IncomingMessage): string {
  return `${request.socket.localAddress}:${request.socket.localPort}`
}

/** Answers undefined when the body is no form, or longer than any of ours. */
export async function readForm(request: IncomingMessage): Promise<URLSearchParams | undefined> {
  if (!request.headers['content-type']?.startsWith('application/x-www-form-urlencoded')) return undefined
  const bytes = await readBytes(request, FORM_BYTES)
  return bytes && new URLSearchParams(bytes.toString('utf8'))
}

/** Answers undefined when there are more bytes than allowed. */
export async function readBytes(request: IncomingMessage, limit: number): Promise<Buffer | undefined> {
  const chunks: Buffer[] = []
  let bytes = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    bytes += chunk.length
    if (bytes > limit) return undefined
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

export async function readText(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = []
  for await (const chunk of request as AsyncIterable<Buffer>) chunks.push(chunk)
  return Buffer.concat(chunks).toString('utf8')
}
