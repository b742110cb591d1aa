const nothing = () => {}

/** Runs tasks one after the other, whatever becomes of each. A task must never wait for another one of its queue. */
export class SerialQueue {
  /** Settles when every task given so far has settled; never rejects. */
  #tail: Promise<unknown> = Promise.resolve()

  run<T>(task: () => T | Promise<T>): Promise<T> {
    const run = this.#tail.then(task)
    this.#tail = run.then(nothing, nothing)
    return run
  }
}
