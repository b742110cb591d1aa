import { type ProviderRefusal, refusalOf, withoutKey } from './refusal.ts'

/**
 * What our own eyes saw of the latest request of a call. The agent framework says only "Connection error." of whatever
 * goes wrong on the way, and takes an answer that was cut for a finished one.
 */
export interface RequestWatch {
  status?: number
  refusal?: ProviderRefusal
  /** Why nobody was reached, or why the answer broke off. */
  cause?: Error & { code?: string }
  /** As the server gave it; without one the answer is not whole. */
  finishReason?: string
}

/** What a server refuses leaves here without the key, so that nobody outside can store or log it. */
export function watchedFetch(watch: RequestWatch, apiKey: string, send: typeof fetch): typeof fetch {
  return async (input, init) => {
    Object.assign(watch, { status: undefined, refusal: undefined, cause: undefined, finishReason: undefined })
    try {
      const response = await send(input, init)
      const { status, headers } = response
      watch.status = status
      if (!response.ok) {
        const body = withoutKey(await response.text(), apiKey)
        watch.refusal = refusalOf(response, body)
        return new Response(body, { status, headers: [...headers] })
      }
      if (!response.body) return response
      return new Response(endAtDone(response.body, watch), { status, headers: [...headers] })
    } catch (error) {
      watch.cause = error as Error
      throw error
    }
  }
}

const DONE = /(?:^|\n)data: ?\[DONE\]\r?\n/

/** The client reads on until the server closes, which some never do. The usage comes before this line. */
function endAtDone(body: ReadableStream<Uint8Array>, watch: RequestWatch): ReadableStream<Uint8Array> {
  const reader = body.getReader()
  // One character for each byte, so a piece may begin anywhere.
  const decoder = new TextDecoder('latin1')
  let tail = ''
  return new ReadableStream({
    async pull(controller) {
      try {
        const { done, value } = await reader.read()
        if (done) return controller.close()
        controller.enqueue(value)
        tail = (tail + decoder.decode(value)).slice(-value.length - 16)
        if (!DONE.test(tail)) return
        controller.close()
        await reader.cancel()
      } catch (error) {
        watch.cause = error as Error
        controller.error(error)
      }
    },
    cancel: (reason) => reader.cancel(reason),
  })
}
