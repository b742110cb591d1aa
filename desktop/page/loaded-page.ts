import { randomUUID } from 'node:crypto'
import type { RemoteObject, Session } from '../browser/index.ts'
import { Listeners } from '../listeners.ts'
import type { RequestMessage, ToPage } from './messages.ts'
import { join, pack, unpack } from './packing.ts'
import { LARGE_ANSWER, PART } from './scripts.ts'

/**
 * One document that is loaded, or about to be, and the main process's end of the line to it. What is sent to
 * a page that is gone reaches nobody.
 */
export class LoadedPage {
  readonly gone = new Listeners<[]>()
  readonly reached: Promise<void>
  #tellReached = () => {}
  #line: { session: Session; contextId: number; uniqueContextId: string } | undefined
  /** What is left of the large messages that the page was told to collect, by their tickets. */
  readonly #leaving = new Map<string, Uint8Array>()
  /** What has come of the page's own large messages, by their ids. */
  readonly #arriving = new Map<number, Uint8Array[]>()

  constructor() {
    this.reached = new Promise((resolve) => {
      this.#tellReached = resolve
    })
  }

  /** The page can be reached from now on, in its isolated world. */
  reach(session: Session, { id, uniqueId }: { id: number; uniqueId: string }) {
    this.#line = { session, contextId: id, uniqueContextId: uniqueId }
    this.#tellReached()
  }

  leave() {
    this.#line = undefined
    this.#leaving.clear()
    this.#arriving.clear()
    this.gone.call()
  }

  get isReached(): boolean {
    return this.#line !== undefined
  }

  isContext(id: number): boolean {
    return this.#line?.contextId === id
  }

  send(message: ToPage) {
    if (!this.#line) return
    const { session, uniqueContextId } = this.#line
    const packed = pack(message)
    const given: unknown[] = ['id' in message ? message.id : null]
    if (packed.bytes.length || packed.text.length > LARGE_ANSWER) {
      const ticket = randomUUID()
      this.#leaving.set(ticket, join(packed))
      given.push('', ticket)
    } else given.push(packed.text)
    session
      .send('Runtime.callFunctionOn', {
        functionDeclaration: 'function(...given) { fromHost(...given) }',
        arguments: given.map((value) => ({ value })),
        uniqueContextId,
        silent: true,
      })
      .catch(() => {}) // the page went away meanwhile
  }

  /** Takes the next part of a large message; answers the whole after the last one. */
  takePart(id: number, bytes: Uint8Array[], isLast: boolean): RequestMessage | undefined {
    const parts = [...(this.#arriving.get(id) ?? []), ...bytes]
    if (isLast) {
      this.#arriving.delete(id)
      return unpack(Buffer.concat(parts)) as RequestMessage
    }
    this.#arriving.set(id, parts)
    return undefined
  }

  /** The rest of it will not come. */
  forget(id: number) {
    this.#arriving.delete(id)
  }

  /** Hands out the next part of a large message. */
  nextPart(ticket: string): { bytes: Uint8Array; isLast: boolean } | undefined {
    const rest = this.#leaving.get(ticket)
    if (!rest) return undefined
    const isLast = rest.length <= PART
    if (isLast) this.#leaving.delete(ticket)
    else this.#leaving.set(ticket, rest.subarray(PART))
    return { bytes: rest.subarray(0, PART), isLast }
  }

  /** Evaluates in the isolated world; answers undefined when the page goes away before it has answered. */
  async evaluate<Answer>(
    expression: string,
    read: (session: Session, result: RemoteObject) => Answer | Promise<Answer>,
    returnByValue: boolean,
  ): Promise<{ answer: Answer } | undefined> {
    if (!this.#line) return undefined
    const { session, uniqueContextId } = this.#line
    const how = { returnByValue, awaitPromise: true, userGesture: true, uniqueContextId }
    const evaluated = await session.send('Runtime.evaluate', { expression, ...how }).catch(() => undefined)
    if (!evaluated) return undefined
    const { result, exceptionDetails } = evaluated
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return { answer: await read(session, result) }
  }
}
