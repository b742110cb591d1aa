import { StreamAdmissionError } from './failure.ts'
import { endWithConnection, lostConnection } from './line.ts'
import { type ProviderRefusal, refusalOf, withoutKey } from './refusal.ts'
import type { ProviderRequestQueue } from './slots.ts'

/**
 * What our own eyes saw of the latest request of a call. The agent framework says only "Connection error." of whatever
 * goes wrong on the way, and takes an answer that was cut for a finished one.
 */
export interface RequestWatch {
  /** When it left its queue. */
  leftAt?: number
  status?: number
  refusal?: ProviderRefusal
  /** Why nobody was reached, or why the answer broke off. */
  cause?: Error & { code?: string }
  /** As the server gave it; without one the answer is not whole. */
  finishReason?: string
}

interface Exchange {
  queue: ProviderRequestQueue
  watch: RequestWatch
  /** From the moment in which the request leaves to the last byte. */
  maxDurationMs: number
  /** It runs on this machine, and so sleeps with it. */
  isLocal: boolean
}

/**
 * One request, from its place in the queue to the last byte of its answer, which is when the next one may leave. What a
 * server refuses comes out without the key, so that nobody further out can store or log it.
 */
export function exchangeThrough(
  { queue, watch, maxDurationMs, isLocal }: Exchange,
  send: typeof fetch,
): typeof fetch {
  return async (input, init) => {
    Object.assign(watch, {
      leftAt: undefined,
      status: undefined,
      refusal: undefined,
      cause: undefined,
      finishReason: undefined,
    })
    const leave = await queue.acquire(init?.signal)
    const line = new AbortController()
    const leftAt = Date.now()
    watch.leftAt = leftAt
    const timer = setTimeout(() => {
      // It was not the server that took so long, but the machine that slept.
      const hasSlept = Date.now() - leftAt > maxDurationMs * 1.1
      line.abort(hasSlept ? lostConnection() : new StreamAdmissionError('provider_response_time_limit'))
    }, maxDurationMs)
    const forget = isLocal ? undefined : endWithConnection(line)
    const end = () => {
      clearTimeout(timer)
      forget?.()
      leave()
    }
    const fail = (error: unknown): Error => {
      end()
      const cause = (line.signal.aborted ? line.signal.reason : error) as Error
      if (!init?.signal?.aborted) watch.cause = cause
      return cause
    }

    try {
      const signal = init?.signal ? AbortSignal.any([init.signal, line.signal]) : line.signal
      const response = await send(input, { ...init, signal })
      const { status, headers } = response
      watch.status = status
      const isWebsite = response.ok && (await isPage(response))
      if (!response.ok || isWebsite) {
        const body = withoutKey(await beginningOf(response), keyOf(init))
        watch.refusal = { ...refusalOf(response, body), ...(isWebsite && { status: 404 }) }
        end()
        return new Response(body, { status: watch.refusal.status, headers: [...headers] })
      }
      if (response.body)
        return new Response(relay(response.body, end, fail), { status, headers: [...headers] })
      end()
      return response
    } catch (error) {
      throw fail(error)
    }
  }
}

/**
 * At a mistyped address there is often a website, which welcomes whatever is sent to it. Simple servers call an answer a page,
 * too, so its beginning decides.
 */
async function isPage(response: Response): Promise<boolean> {
  if (!response.headers.get('content-type')?.startsWith('text/html')) return false
  const reader = response.clone().body?.getReader()
  const beginning = new TextDecoder().decode((await reader?.read())?.value)
  // It ends only with the answer itself, whose reader hears of any failure.
  reader?.cancel().catch(() => {})
  return !/^\s*[^\s<]/.test(beginning)
}

const MAX_REFUSAL_BYTES = 2 ** 16

/** A server has said by then why it refuses. Some never end. */
async function beginningOf({ body }: Response): Promise<string> {
  const pieces: Uint8Array[] = []
  let bytes = 0
  // Whoever leaves the loop ends the connection.
  for await (const piece of (body ?? []) as AsyncIterable<Uint8Array>) {
    pieces.push(piece)
    if ((bytes += piece.length) >= MAX_REFUSAL_BYTES) break
  }
  return new TextDecoder().decode(Buffer.concat(pieces).subarray(0, MAX_REFUSAL_BYTES))
}

const keyOf = (init: RequestInit | undefined) =>
  new Headers(init?.headers).get('authorization')?.replace(/^Bearer /, '') ?? ''

/** Whoever reads an answer keeps what has come of an event until it ends, and looks through all of it with each piece. */
const MAX_EVENT_BYTES = 4 * 2 ** 20
/** Of comments and blank lines. Servers send some while their model thinks. */
const MAX_SILENT_BYTES = 2 ** 18

/** Counts what has come since the last event that held anything, and refuses to wait for its end for ever. */
function createEventLimit(): (text: string) => void {
  let bytes = 0
  let rest = ''
  let holdsData = false
  return (text) => {
    const news = rest + text
    const end = Math.max(news.lastIndexOf('\n\n'), news.lastIndexOf('\n\r\n'))
    const ended = end < 0 ? '' : news.slice(0, end)
    const isSaid = end >= 0 && (holdsData || DATA.test(ended))
    const open = news.slice(Math.max(end, 0))
    bytes = isSaid ? open.length : bytes + text.length
    holdsData = (!isSaid && holdsData) || DATA.test(open)
    rest = news.slice(-DATA_MARK.length)
    if (bytes > (holdsData ? MAX_EVENT_BYTES : MAX_SILENT_BYTES))
      throw new Error('The server sends without an end, and says nothing.')
  }
}

const DATA_MARK = '\ndata:'
const DATA = /(?:^|\n)data:/

const DONE = /(?:^|\n)data: ?\[DONE\]\r?\n/

/**
 * Passes an answer on up to its last line. The client would read on until the server closes, which some never do; the
 * usage comes before that line.
 */
function relay(
  body: ReadableStream<Uint8Array>,
  end: () => void,
  fail: (error: unknown) => Error,
): ReadableStream<Uint8Array> {
  const reader = body.getReader()
  // One character for each byte, so a piece may begin anywhere.
  const decoder = new TextDecoder('latin1')
  let tail = ''
  const admit = createEventLimit()
  let hasReader = true
  return new ReadableStream({
    async pull(controller) {
      try {
        const { done, value } = await reader.read()
        // Whoever has heard enough must not be told that the answer broke off.
        if (!hasReader) return
        if (!done) {
          const text = decoder.decode(value)
          admit(text)
          controller.enqueue(value)
          tail = (tail + text).slice(-value.length - 16)
          if (!DONE.test(tail)) return
        }
        end()
        controller.close()
        if (!done) await reader.cancel()
      } catch (error) {
        controller.error(fail(error))
        reader.cancel().catch(() => {})
      }
    },
    cancel(reason) {
      hasReader = false
      end()
      return reader.cancel(reason)
    },
  })
}
