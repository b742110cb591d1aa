import type { IncomingMessage, ServerResponse } from 'node:http'
import { FORM_BYTES } from './limits.ts'
import { isFromAnotherUser } from './neighbours.ts'

export interface HttpAnswer {
  status: number
  headers?: Record<string, string>
  body?: string
}

/** Answers every path that begins with the key under which it stands; `rest` is what follows. */
export type HttpRoutes = Record<string, (request: IncomingMessage, rest: string) => Promise<HttpAnswer>>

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
      .then(({ status, headers, body }) => {
        response.writeHead(status, {
          'cache-control': 'no-store',
          'x-content-type-options': 'nosniff',
          ...headers,
        })
        response.end(body)
      })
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
  const chunks: Buffer[] = []
  let bytes = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    bytes += chunk.length
    if (bytes > FORM_BYTES) return undefined
    chunks.push(chunk)
  }
  return new URLSearchParams(Buffer.concat(chunks).toString('utf8'))
}
