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
  /** When the first write of this turn of the event loop ran, and the first that was no streamed one. */
  #turn: { began: number; savesBegan?: number } | undefined

  /**
   * The task runs in the asynchronous context of the caller, because `then` is called here: the stores
   * it calls can tell whose account they work for.
   */
  enqueue<T>(task: () => T | Promise<T>, isStreamed = false): Promise<T> {
    const run = this.#tail.then(async () => {
      // Asked again after the pause: the new turn begins with this write.
      while (this.#mustPause(isStreamed)) await nextTurn()
      return task()
    })
    this.#tail = run.then(nothing, nothing)
    return run.catch((error: unknown) => {
      throw new LocalDataWriteError(error)
    })
  }

  /**
   * Without pauses a long row of writes would run as one, and no page would be answered meanwhile. A save
   * does not pause for the time that streamed rows have taken: its author waits.
   */
  #mustPause(isStreamed: boolean): boolean {
    const now = performance.now()
    if (!this.#turn) {
      this.#turn = { began: now }
      // Unreferenced it would run only with the next event, and the quiet before that would count as work.
      void nextTurn().then(() => {
        this.#turn = undefined
      })
    }
    // Whoever waits for a save hears of it first.
    if (isStreamed && this.#turn.savesBegan !== undefined) return true
    const began = isStreamed ? this.#turn.began : (this.#turn.savesBegan ??= now)
    return now - began > TURN_MS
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
