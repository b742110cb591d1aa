import type { HostConnection } from '../../shared/host-connection.ts'
import type { PageNews, PageSettings, ToPage } from './messages.ts'
import type { join, pack, unpack } from './packing.ts'

/**
 * The two ends of the line inside a page: one in the page's own world, one in the isolated world, which alone
 * reaches the main process. Only their source text arrives in the page, so each function uses nothing but its
 * parameters and the browser.
 */
export function openConnection({ pack: packed, join: joined, unpack: unpacked }: Packing): HostConnection {
  const answers = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  const early: Leaving[] = []
  let port: MessagePort | undefined
  let lastId = 0

  // Messages go from world to world packed: to clone a large one takes four times as long as to read it.
  const send = (leaving: Leaving) => {
    const { message } = leaving
    port?.postMessage(leaving, message instanceof Uint8Array ? [message.buffer] : [])
  }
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
    early.splice(0).forEach(send)
  }
  addEventListener('message', takePort, true)

  return {
    request: (channel, args) =>
      new Promise((resolve, reject) => {
        const id = ++lastId
        // Throws for what cannot be written down at all, such as a value that holds itself.
        const { text, bytes, files } = packed({ id, channel, args })
        const whole = bytes.length || files.length ? joined({ text, bytes }) : text
        const leaving = { id, message: files.length ? new Blob([whole, ...files]) : whole }
        if (port) send(leaving)
        else early.push(leaving)
        answers.set(id, { resolve, reject })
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
  unpack: typeof unpack
}

/** A request on its way from the page's own world to the isolated one. */
interface Leaving {
  id: number
  message: string | Uint8Array<ArrayBuffer> | Blob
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
  const send = async ({ id, message }: Leaving) => {
    if (typeof message === 'string' && message.length < large) return toHost(message)
    const whole = typeof message === 'string' ? joined({ text: message, bytes: [] }) : message
    const size = whole instanceof Blob ? whole.size : whole.length
    // A file is read as it leaves, so that the page never holds all of it.
    const read = async (from: number) =>
      whole instanceof Blob
        ? new Uint8Array(await whole.slice(from, from + part).arrayBuffer())
        : whole.subarray(from, from + part)
    let at = 0
    for (; at + part < size; at += part) await ask(`part/${id}`, await read(at))
    await ask(`last/${id}`, await read(at))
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
  port.onmessage = ({ data }: MessageEvent<Leaving>) => {
    // A file may have changed or gone since the author chose it.
    send(data).catch((error) => {
      port.postMessage(failure(data.id, error))
      ask(`forget/${data.id}`).catch(() => {})
    })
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
