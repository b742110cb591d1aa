import type { HostConnection } from '../../shared/host-connection.ts'
import { join, pack, unpack } from './packing.ts'

/**
 * The scripts that run in every page before its own code. Only their source text reaches the page, so each
 * function uses nothing but its parameters and the browser.
 *
 * Two worlds share a page. The isolated one sees the binding `toHost` and the window's key; the page's own
 * world holds nothing but one end of a message port.
 */
export interface PageSettings {
  origin: string
  /** Proves that a large message comes from the isolated world and not from the page's code. */
  key: string
  shortcuts: readonly string[]
  smallest: { width: number; height: number }
  asksBeforeClose: boolean
}

/** What a page tells on its own; everything else it sends is a request. */
export interface PageNews {
  painted: true
  focus: boolean
  shortcut: string
  outside: string
  tooSmall: true
}

export interface RequestMessage {
  id: number
  channel: string
  args: unknown[]
}

export type ToPage = { push: string; payload: unknown } | { id: number; value?: unknown; error?: string }

export const ISOLATED_WORLD = 'host'
/** Where a page sends large messages and collects them, below its own origin. */
export const HOST_PATH = '/.host/'
/** Longer texts, and all bytes, travel as intercepted requests: the binding would copy them several times. */
export const LARGE = 16_384

export function isolatedScript(settings: PageSettings): string {
  const constants = JSON.stringify({ ...settings, path: HOST_PATH, large: LARGE })
  const packing = `{ pack: ${String(pack)}, join: ${String(join)}, unpack: ${String(unpack)} }`
  return `(${String(connectToHost)})(${constants}, ${packing})`
}

export function bridgeScriptFor(origin: string, bridgeScript: string): string {
  return `if (window === window.top && location.origin === ${JSON.stringify(origin)})
    ((hostConnection) => {\n${bridgeScript}\n})((${String(openConnection)})())`
}

/** In the page's own world. */
function openConnection(): HostConnection {
  const answers = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  const early: RequestMessage[] = []
  let port: MessagePort | undefined
  let lastId = 0

  const hear = ({ data }: MessageEvent<ToPage>) => {
    if ('push' in data) {
      for (const listener of listeners.get(data.push) ?? []) {
        // One that throws is reported by the browser and does not keep the others from hearing.
        try {
          listener(data.payload)
        } catch (error) {
          reportError(error)
        }
      }
      return
    }
    const answer = answers.get(data.id)
    answers.delete(data.id)
    if (data.error === undefined) answer?.resolve(data.value)
    else answer?.reject(new Error(data.error))
  }
  addEventListener(
    'message',
    function takePort(event: MessageEvent) {
      if (event.source !== window || event.data !== 'host-port') return
      removeEventListener('message', takePort, true)
      event.stopImmediatePropagation()
      port = event.ports[0]!
      port.onmessage = hear
      for (const message of early.splice(0)) port.postMessage(message)
    },
    true,
  )
  return {
    request: (channel, args) =>
      new Promise((resolve, reject) => {
        const message = { id: ++lastId, channel, args }
        if (port) port.postMessage(message)
        else early.push(message)
        answers.set(message.id, { resolve, reject })
      }),
    listen(channel, listener) {
      const heard = (payload: unknown) => listener(payload)
      listeners.set(channel, new Set(listeners.get(channel)).add(heard))
      return () => {
        const rest = new Set(listeners.get(channel))
        rest.delete(heard)
        listeners.set(channel, rest)
      }
    },
  }
}

declare function toHost(text: string): void

type Packing = { pack: typeof pack; join: typeof join; unpack: typeof unpack }

/** In the isolated world. */
function connectToHost(
  settings: PageSettings & { path: string; large: number },
  { pack: packed, join: joined, unpack: unpacked }: Packing,
) {
  if (window !== window.top || location.origin !== settings.origin) return
  const { port1: port, port2: forPage } = new MessageChannel()
  const tell = (news: Partial<PageNews>) => toHost(packed({ news }).text)

  const ask = async (place: string, body?: Uint8Array<ArrayBuffer>) => {
    const response = await fetch(settings.path + place, {
      method: body ? 'POST' : 'GET',
      body,
      headers: { 'X-Host-Key': settings.key },
    })
    if (!response.ok) throw new Error(`The program did not take part in a large message (${response.status})`)
    return response
  }
  port.onmessage = ({ data }: MessageEvent<RequestMessage>) => {
    const message = packed(data)
    if (!message.bytes.length && message.text.length < settings.large) toHost(message.text)
    else
      ask('request', joined(message)).catch((error) =>
        port.postMessage({ id: data.id, error: String(error) }),
      )
  }

  // Pushes keep their order, and an answer never overtakes a push sent before it; nothing waits for a large
  // answer that is still being collected.
  let earlierPushes: Promise<unknown> = Promise.resolve()
  let pushesUnderWay = 0
  const fromHost = (id: number | null, text: string, ticket?: string) => {
    if (!ticket && !pushesUnderWay) return port.postMessage(unpacked(text))
    const message = ticket
      ? ask(ticket)
          .then((response) => response.arrayBuffer())
          .then((bytes) => unpacked(new Uint8Array(bytes)))
          .catch((error) => (id === null ? null : { id, error: String(error) }))
      : unpacked(text)
    const delivered = Promise.all([message, earlierPushes]).then(
      ([whole]) => whole && port.postMessage(whole),
    )
    if (id !== null) return
    pushesUnderWay++
    earlierPushes = delivered.finally(() => pushesUnderWay--)
  }
  Object.assign(globalThis, { fromHost })
  postMessage('host-port', location.origin, [forPage])

  // The browser asks a page before it closes the window only when the page says that it wants to be asked.
  if (settings.asksBeforeClose) addEventListener('beforeunload', (event) => event.preventDefault())
  addEventListener('focus', () => tell({ focus: true }))
  addEventListener('blur', () => tell({ focus: false }))
  if (document.hasFocus()) tell({ focus: true })
  addEventListener('resize', () => {
    if (outerWidth < settings.smallest.width || outerHeight < settings.smallest.height)
      tell({ tooSmall: true })
  })
  new PerformanceObserver((list, observer) => {
    if (!list.getEntriesByName('first-contentful-paint').length) return
    observer.disconnect()
    tell({ painted: true })
  }).observe({ type: 'paint', buffered: true })
}
