import { setImmediate as nextTurn } from 'node:timers/promises'

/** How long writes may follow each other before the rest of the program has its turn. */
const TURN_MS = 10

/** The failure of one queued write; its cause is the task's own error. Later writes are not blocked by it. */
export class LocalDataWriteError extends Error {
  override name = 'LocalDataWriteError'
  constructor(cause: unknown) {
    super('Local data write failed.', { cause })
  }
}

const nothing = () => {}

/** Runs tasks one after the other, whatever becomes of each. */
export class LocalDataWriteQueue {
  /** Settles when every task enqueued so far has settled; never rejects. */
  #tail: Promise<unknown> = Promise.resolve()
  /** When the first write of this turn of the event loop ran. */
  #turnBegan: number | undefined

  /**
   * The task runs in the asynchronous context of the caller, because `then` is called here: the stores
   * it calls can tell whose account they work for.
   */
  enqueue<T>(task: () => T | Promise<T>): Promise<T> {
    const run = this.#tail.then(() => (this.#mustPause() ? nextTurn().then(task) : task()))
    this.#tail = run.then(nothing, nothing)
    return run.catch((error: unknown) => {
      throw new LocalDataWriteError(error)
    })
  }

  /** Without pauses a long row of writes would run as one, and no page would be answered meanwhile. */
  #mustPause(): boolean {
    const now = performance.now()
    if (this.#turnBegan === undefined) {
      this.#turnBegan = now
      void nextTurn(undefined, { ref: false }).then(() => {
        this.#turnBegan = undefined
      })
    }
    return now - this.#turnBegan > TURN_MS
  }

  whenIdle(): Promise<unknown> {
    return this.#tail
  }
}

/** Whether `idle` settled before the deadline passed. */
export function raceWriteQueueDrain(idle: Promise<unknown>, deadlineMs: number): Promise<boolean> {
  return new Promise((resolve) => {
    const timer = setTimeout(() => resolve(false), Math.max(0, deadlineMs))
    timer.unref()
    const settled = () => {
      clearTimeout(timer)
      resolve(true)
    }
    idle.then(settled, settled)
  })
}
