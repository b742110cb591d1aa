/** A few requests at a time; whoever came first goes first. */
export class ProviderRequestQueue {
  readonly #limit: number
  #active = 0
  /** In the order in which they came. */
  readonly #pending = new Set<() => void>()

  constructor(limit: number) {
    this.#limit = limit
  }

  /** Waits for a slot and answers how to give it back; to do so twice changes nothing. */
  acquire(signal?: AbortSignal | null): Promise<() => void> {
    return new Promise((resolve, reject) => {
      if (signal?.aborted) return reject(signal.reason as Error)
      const leave = () => {
        this.#pending.delete(enter)
        reject(signal!.reason as Error)
      }
      const enter = () => {
        this.#pending.delete(enter)
        signal?.removeEventListener('abort', leave)
        this.#active++
        let isHeld = true
        resolve(() => {
          if (!isHeld) return
          isHeld = false
          this.#active--
          this.#admit()
        })
      }
      this.#pending.add(enter)
      signal?.addEventListener('abort', leave, { once: true })
      this.#admit()
    })
  }

  #admit(): void {
    for (const enter of this.#pending) if (this.#active < this.#limit) enter()
  }
}

const queues = new Map<string, ProviderRequestQueue>()

/** The one queue of a provider or an account, for as long as the program runs. */
export function providerQueue(key: string, limit: number): ProviderRequestQueue {
  let queue = queues.get(key)
  if (!queue) queues.set(key, (queue = new ProviderRequestQueue(limit)))
  return queue
}
