import { setImmediate as nextTurn } from 'node:timers/promises'

const UNITS_AT_ONCE = 2 ** 18

/** Sends a long text in pieces: to turn all of it into bytes at once would hold up everything else. */
export function withBodyInPieces(send: typeof fetch): typeof fetch {
  return (input, init) => {
    const text = init?.body
    if (typeof text !== 'string' || text.length <= UNITS_AT_ONCE) return send(input, init)
    const headers = new Headers(init?.headers)
    // Many servers read no body of unknown length.
    headers.set('content-length', String(Buffer.byteLength(text)))
    // Whoever is sent on to another address begins anew.
    const body = { [Symbol.asyncIterator]: () => bytesOf(text) } as unknown as BodyInit
    return send(input, { ...init, headers, body, duplex: 'half' } as RequestInit)
  }
}

async function* bytesOf(text: string): AsyncGenerator<Uint8Array> {
  for (let start = 0; start < text.length;) {
    const end = start + UNITS_AT_ONCE
    // Never between the two halves of a character.
    const next = /[\uD800-\uDBFF]/.test(text.charAt(end - 1)) ? end + 1 : end
    yield Buffer.from(text.slice(start, next))
    await nextTurn()
    start = next
  }
}
