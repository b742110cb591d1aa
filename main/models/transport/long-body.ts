import { setImmediate as nextTurn } from 'node:timers/promises'
import type { RequestBody } from './fitting.ts'

/**
 * A request on its way to the line, where it becomes a text. One long text would be copied as a whole by whoever looks
 * into it, and everything else would wait.
 */
class JsonBody {
  readonly value: RequestBody

  constructor(value: RequestBody) {
    this.value = value
  }

  /** The client makes a text of whatever it gets; this one goes nowhere. */
  toJSON(): null {
    return null
  }
}

/** For everything between the client and the line, which passes a body on as it is. */
export const asBody = (value: RequestBody): BodyInit => new JsonBody(value) as unknown as BodyInit

/** The fields of a request, however it was handed over. */
export function fieldsOf(body: unknown): RequestBody {
  if (body instanceof JsonBody) return body.value
  return (typeof body === 'string' ? JSON.parse(body) : {}) as RequestBody
}

/** What `JSON.stringify` makes of it, a message at a time. */
function* jsonOf(body: RequestBody): Generator<string> {
  let before = '{'
  for (const [name, value] of Object.entries(body)) {
    if (value === undefined) continue
    yield `${before}${JSON.stringify(name)}:`
    before = ','
    if (!Array.isArray(value)) yield JSON.stringify(value)
    else {
      yield '['
      for (const [index, item] of value.entries()) yield (index ? ',' : '') + JSON.stringify(item)
      yield ']'
    }
  }
  yield '}'
}

/** So short that the same memory serves again and again. */
const UNITS_AT_ONCE = 2 ** 14
/** More would hold up everything else. */
const PIECES_AT_ONCE = 16

function* inPieces(texts: Iterable<string>): Generator<string> {
  let text = ''
  for (const next of texts) {
    text += next
    while (text.length > UNITS_AT_ONCE) {
      // Never between the two halves of a character.
      const end = /[\uD800-\uDBFF]/.test(text.charAt(UNITS_AT_ONCE - 1)) ? UNITS_AT_ONCE + 1 : UNITS_AT_ONCE
      yield text.slice(0, end)
      text = text.slice(end)
    }
  }
  yield text
}

/** Writes the text of a request and sends it, a piece at a time. */
export function withBodyInPieces(send: typeof fetch): typeof fetch {
  return async (input, init) => {
    const body: unknown = init?.body
    if (!(body instanceof JsonBody)) return send(input, init)
    const pieces: Buffer[] = []
    for (const text of inPieces(jsonOf(body.value)))
      if (pieces.push(Buffer.from(text)) % PIECES_AT_ONCE === 0) await nextTurn()
    const headers = new Headers(init?.headers)
    // Many servers read no body of unknown length.
    headers.set('content-length', String(pieces.reduce((sum, { length }) => sum + length, 0)))
    // Whoever is sent on to another address begins anew.
    const stream = { [Symbol.asyncIterator]: () => eachIn(pieces) } as unknown as BodyInit
    return send(input, { ...init, headers, body: stream, duplex: 'half' } as RequestInit)
  }
}

async function* eachIn(pieces: readonly Buffer[]): AsyncGenerator<Buffer> {
  yield* pieces
}
