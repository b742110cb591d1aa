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

  /**
   * The task runs in the asynchronous context of the caller, because `then` is called here: the stores
   * it calls can tell whose account they work for.
   */
  enqueue<T>(task: () => T | Promise<T>): Promise<T> {
    const run = this.#tail.then(task)
    this.#tail = run.then(nothing, nothing)
    return run.catch((error: unknown) => {
      throw new LocalDataWriteError(error)
    })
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
