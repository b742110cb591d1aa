import { createServer, type IncomingMessage, request as httpRequest, type ServerResponse } from 'node:http'
import { type AddressInfo, connect, type Socket } from 'node:net'
import { pipeline } from 'node:stream'
import { assertPublicHttpUrl, createGuardedLookup, type LookupAll } from '../../network/index.ts'

const MAX_SOCKETS = 64
const IDLE_MS = 15_000
const METHODS = new Set<string | undefined>(['GET', 'HEAD', 'POST'])

export interface BrowserProxy {
  port: number
  /** Why a host could not be reached. The browser only hears that it was so. */
  failureOf(host: string): unknown
  close(): Promise<void>
}

interface ProxyOptions {
  /** Ends it with everything that goes through it. */
  signal: AbortSignal
  lookupAll?: LookupAll
  /** Hears how much has come from servers. */
  onBytes?: (count: number) => void
}

/** The hidden browser's way out. It judges each address where the connection is made, which no browser lets others do. */
export async function openBrowserProxy({ signal, lookupAll, onBytes }: ProxyOptions): Promise<BrowserProxy> {
  signal.throwIfAborted()
  const lookup = createGuardedLookup(lookupAll)
  const sockets = new Set<Socket>()
  const failures = new Map<string, unknown>()
  let closing: Promise<void> | undefined

  function watch(socket: Socket): Socket {
    socket.on('error', () => {}) // whoever is at the other end hears of it by the end of the connection
    if (closing || sockets.size >= MAX_SOCKETS) return socket.destroy()
    sockets.add(socket)
    socket.once('close', () => sockets.delete(socket))
    return socket.setTimeout(IDLE_MS, () => socket.destroy())
  }

  function forward(request: IncomingMessage, response: ServerResponse): void {
    const url = publicUrl(request.url ?? '')
    if (url?.protocol !== 'http:' || !METHODS.has(request.method)) return void response.writeHead(403).end()
    const { 'proxy-authorization': _key, 'proxy-connection': _connection, ...headers } = request.headers
    const asked = { method: request.method, headers: { ...headers, host: url.host }, lookup, agent: false }
    const onward = httpRequest(url, asked as object, (answer) => {
      answer.on('data', (chunk: Buffer) => onBytes?.(chunk.length))
      // What follows behind the text stays here, and with a status that none may have there is no answer.
      const { trailer: _trailer, ...said } = answer.headers
      const { statusCode = 0 } = answer
      response.writeHead(statusCode < 200 ? 502 : statusCode, said)
      pipeline(answer, response, () => {}) // either end takes the other along
    })
    onward.on('socket', watch)
    onward.on('error', (error) => {
      failures.set(url.hostname, error)
      if (response.headersSent) response.destroy()
      else response.writeHead(502).end()
    })
    response.on('close', () => onward.destroy())
    request.pipe(onward)
  }

  function tunnel({ url: target = '' }: IncomingMessage, browser: Socket, head: Buffer): void {
    const url = publicUrl(`https://${target}`)
    if (!url || (url.host !== target && `${url.hostname}:443` !== target))
      return void browser.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n')
    const host = url.hostname.replace(/^\[|\]$/g, '')
    const server = watch(connect({ host, port: Number(url.port || 443), lookup }))
    server.on('error', (error) => failures.set(url.hostname, error))
    server.on('close', () => browser.destroy())
    browser.on('close', () => server.destroy())
    server.once('connect', () => {
      if (browser.destroyed) return void server.destroy()
      browser.write('HTTP/1.1 200 Connection Established\r\n\r\n')
      server.write(head)
      server.on('data', (chunk: Buffer) => onBytes?.(chunk.length))
      server.pipe(browser).pipe(server)
    })
  }

  const server = createServer(forward)
  server.on('connection', watch)
  server.on('connect', (request, socket, head) => tunnel(request, socket as Socket, head))
  const close = async () => {
    signal.removeEventListener('abort', end)
    const closed = new Promise((resolve) => server.close(resolve))
    for (const socket of sockets) socket.destroy()
    await closed
  }
  const end = () => void (closing ??= close())
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(0, '127.0.0.1', resolve)
  })
  if (signal.aborted) end()
  else signal.addEventListener('abort', end, { once: true })
  return {
    port: (server.address() as AddressInfo | null)?.port ?? 0,
    failureOf: (host) => failures.get(host),
    close: () => (closing ??= close()),
  }
}

function publicUrl(address: string): URL | undefined {
  try {
    return assertPublicHttpUrl(address)
  } catch {
    return undefined
  }
}
