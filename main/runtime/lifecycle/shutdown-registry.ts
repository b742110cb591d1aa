import { warnErrorMetadata } from '../log/log.ts'

type Stopper = { name: string; stop: () => void }

/**
 * Where background cycles and sign-in-bound sessions leave the function that stops them. Every mount of an
 * account registers its own again, and every shutdown empties both lists. Whoever registers gets back what takes
 * the stopper off its list without calling it, for work that ends earlier.
 */
export class RuntimeShutdownRegistry {
  readonly #cycles = new Set<Stopper>()
  readonly #sessions = new Set<Stopper>()

  /** `name` is for the log: a fixed word, never a path or an id. */
  registerCycle(name: string, stop: () => void): () => void {
    return register(this.#cycles, { name, stop })
  }

  registerSession(name: string, dispose: () => void): () => void {
    return register(this.#sessions, { name, stop: dispose })
  }

  stopCycles(): void {
    stopAll(this.#cycles)
  }

  disposeSessions(): void {
    stopAll(this.#sessions)
  }

  counts(): { cycles: number; sessions: number } {
    return { cycles: this.#cycles.size, sessions: this.#sessions.size }
  }
}

function register(stoppers: Set<Stopper>, stopper: Stopper): () => void {
  stoppers.add(stopper)
  return () => stoppers.delete(stopper)
}

/** One that fails must not keep the others running. */
function stopAll(stoppers: Set<Stopper>): void {
  const all = [...stoppers]
  stoppers.clear()
  for (const { name, stop } of all) {
    try {
      stop()
    } catch (error) {
      warnErrorMetadata('[runtime-lifecycle] background work could not be stopped', error, { ids: { name } })
    }
  }
}

export const runtimeShutdownRegistry = new RuntimeShutdownRegistry()
