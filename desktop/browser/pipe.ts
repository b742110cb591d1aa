import type { Readable, Writable } from 'node:stream'
import { decode, encode, messageLength } from './cbor.ts'
import type { Commands, Events } from './protocol.ts'

/** One attached page, or the browser itself. */
export interface Session {
  /** Whether the browser is gone. */
  readonly isClosed: boolean
  send<Method extends keyof Commands>(
    method: Method,
    ...params: object extends Commands[Method]['params'] ? [] : [Commands[Method]['params']]
  ): Promise<Commands[Method]['result']>
  on<Name extends keyof Events>(event: Name, listener: (params: Events[Name]) => void): void
}

interface Message {
  id?: number
  method?: string
  params?: object
  sessionId?: string
  result?: never
  error?: { message: string }
}

interface Call {
  method: string
  resolve(result: never): void
  reject(error: Error): void
}

/** The DevTools protocol over the two pipes that the browser inherited. */
export class DevToolsPipe {
  /** Whether the browser has let go of the pipe: every call is refused from then on. */
  isClosed = false
  #listeners = new Map<string, ((params: never) => void)[]>()
  #calls = new Map<number, Call>()
  #lastId = 0
  #toBrowser: Writable
  // The part of a message that has come so far; joined once when it is whole, not at every chunk.
  #chunks: Buffer[] = []
  #held = 0
  #wanted = Infinity

  constructor(toBrowser: Writable, fromBrowser: Readable) {
    this.#toBrowser = toBrowser
    toBrowser.on('error', () => {}) // the browser went away, which the end of the other pipe tells
    fromBrowser.on('error', () => {})
    fromBrowser.on('data', (chunk: Buffer) => this.#take(chunk))
    fromBrowser.on('close', () => this.#refuseAll())
  }

  /** Without an id, the browser itself. */
  session(sessionId?: string): Session {
    const isClosed = () => this.isClosed
    return {
      get isClosed() {
        return isClosed()
      },
      send: (method, ...[params]) => this.#send(method, params ?? {}, sessionId),
      on: (event, listener) => {
        const name = `${sessionId ?? ''}:${event}`
        this.#listeners.set(name, [...(this.#listeners.get(name) ?? []), listener])
      },
    }
  }

  #send<Result>(method: string, params: object, sessionId: string | undefined): Promise<Result> {
    return new Promise((resolve, reject) => {
      if (this.isClosed) return reject(new Error(`${method}: the browser has gone`))
      const id = ++this.#lastId
      this.#calls.set(id, { method, resolve, reject })
      this.#toBrowser.write(encode({ id, method, params, sessionId }))
    })
  }

  #take(chunk: Buffer) {
    this.#chunks.push(chunk)
    this.#held += chunk.length
    if (this.#wanted !== Infinity && this.#held < this.#wanted) return
    let all = this.#chunks.length === 1 ? chunk : Buffer.concat(this.#chunks, this.#held)
    const messages: Buffer[] = []
    while ((this.#wanted = messageLength(all)) <= all.length) {
      messages.push(all.subarray(0, this.#wanted))
      all = all.subarray(this.#wanted)
    }
    this.#chunks = all.length ? [all] : []
    this.#held = all.length
    // Not before: one that makes somebody throw would otherwise be read again with each that follows.
    for (const message of messages) this.#dispatch(decode(message) as Message)
  }

  #dispatch(message: Message) {
    if (message.id === undefined) {
      for (const listener of this.#listeners.get(`${message.sessionId ?? ''}:${message.method}`) ?? []) {
        try {
          listener((message.params ?? {}) as never)
        } catch (error) {
          // Its message may quote what an author wrote; where it happened is enough.
          const [, ...places] = (error instanceof Error && error.stack?.split('\n    at ')) || []
          console.error(
            `[desktop] A listener of ${message.method} failed at ${places[0] ?? 'an unknown place'}`,
          )
        }
      }
      return
    }
    const call = this.#calls.get(message.id)
    this.#calls.delete(message.id)
    if (message.error) call?.reject(new Error(`${call.method}: ${message.error.message}`))
    else call?.resolve(message.result as never)
  }

  #refuseAll() {
    this.isClosed = true
    for (const call of this.#calls.values()) call.reject(new Error(`${call.method}: the browser has gone`))
    this.#calls.clear()
  }
}
