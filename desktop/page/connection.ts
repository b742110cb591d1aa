import type { HostConnection } from '../../shared/host-connection.ts'
import type { PageNews, PageSettings, RequestMessage, ToPage } from './messages.ts'
import type { join, pack, unpack } from './packing.ts'

/**
 * The two ends of the line inside a page: one in the page's own world, one in the isolated world, which alone
 * reaches the main process. Only their source text arrives in the page, so each function uses nothing but its
 * parameters and the browser.
 */
export function openConnection(unpacked: typeof unpack): HostConnection {
  const answers = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  const early: RequestMessage[] = []
  let port: MessagePort | undefined
  let lastId = 0

  // Messages come packed: to clone a large one from world to world takes four times as long as to read it.
  const hear = ({ data }: MessageEvent<string | Uint8Array>) => {
    const message = unpacked(data) as ToPage
    if ('push' in message) {
      for (const listener of listeners.get(message.push) ?? []) {
        // One that throws does not keep the others from hearing.
        try {
          listener(message.payload)
        } catch (error) {
          reportError(error)
        }
      }
      return
    }
    const answer = answers.get(message.id)
    answers.delete(message.id)
    if (message.error === undefined) answer?.resolve(message.value)
    else answer?.reject(new Error(message.error))
  }
  const takePort = (event: MessageEvent) => {
    if (event.source !== window || event.data !== 'host-port') return
    removeEventListener('message', takePort, true)
    event.stopImmediatePropagation()
    port = event.ports[0]!
    port.onmessage = hear
    for (const message of early.splice(0)) port.postMessage(message)
  }
  addEventListener('message', takePort, true)

  return {
    request: (channel, args) =>
      new Promise((resolve, reject) => {
        const message = { id: ++lastId, channel, args }
        if (port) port.postMessage(message)
        else early.push(message)
        answers.set(message.id, { resolve, reject })
      }),
    listen(channel, listener) {
      const own = (payload: unknown) => listener(payload)
      listeners.set(channel, new Set(listeners.get(channel)).add(own))
      return () => {
        const rest = new Set(listeners.get(channel))
        rest.delete(own)
        listeners.set(channel, rest)
      }
    },
  }
}

/** Given by the browser to the isolated world and to no other. */
declare function toHost(text: string): void

export interface Packing {
  pack: typeof pack
  join: typeof join
}

/** Connects the page's end with the main process; the result tells the main process what the page does. */
export function connectToHost(
  { key, origin, path, large, part }: PageSettings,
  { pack: packed, join: joined }: Packing,
): (news: Partial<PageNews>) => void {
  const { port1: port, port2: forPage } = new MessageChannel()

  const ask = async (place: string, body?: Uint8Array<ArrayBuffer>) => {
    const method = body ? 'POST' : 'GET'
    const response = await fetch(path + place, { method, body, headers: { 'X-Host-Key': key } })
    if (!response.ok) throw new Error(`The program refused a large message (${response.status})`)
    return response
  }
  const send = async (request: RequestMessage) => {
    const message = packed(request)
    if (!message.bytes.length && message.text.length < large) return toHost(message.text)
    const { id } = request
    const whole = joined(message)
    let at = 0
    for (; at + part < whole.length; at += part) await ask(`part/${id}`, whole.subarray(at, at + part))
    await ask(`last/${id}`, whole.subarray(at))
  }
  const collect = async (ticket: string) => {
    const parts: ArrayBuffer[] = []
    let hasMore = true
    while (hasMore) {
      const response = await ask(`collect/${ticket}`)
      parts.push(await response.arrayBuffer())
      hasMore = response.status === 206
    }
    return new Uint8Array(parts.length === 1 ? parts[0]! : await new Blob(parts).arrayBuffer())
  }

  const failure = (id: number, error: unknown) => packed({ id, error: String(error) }).text
  port.onmessage = ({ data }: MessageEvent<RequestMessage>) => {
    // Also what cannot be written down at all, such as a value that holds itself.
    send(data).catch((error) => port.postMessage(failure(data.id, error)))
  }

  // Pushes keep their order, and an answer never overtakes a push sent before it; nothing waits for a large
  // answer that is still being collected.
  let earlierPushes: Promise<unknown> = Promise.resolve()
  let pushesUnderWay = 0
  const fromHost = (id: number | null, text: string, ticket?: string) => {
    if (!ticket && !pushesUnderWay) return port.postMessage(text)
    const message = ticket ? collect(ticket).catch((error) => id !== null && failure(id, error)) : text
    const delivered = Promise.all([message, earlierPushes]).then(
      ([whole]) => whole && port.postMessage(whole, typeof whole === 'string' ? [] : [whole.buffer]),
    )
    if (id !== null) return
    pushesUnderWay++
    earlierPushes = delivered.finally(() => pushesUnderWay--)
  }
  Object.assign(globalThis, { fromHost })
  postMessage('host-port', origin, [forPage])
  return (news) => toHost(packed({ news }).text)
}
