type Stopper = { name: string; stop: () => void }

/**
 * Where background cycles and sign-in-bound sessions leave the function that stops them. Every mount of an
 * account registers its own again, and every shutdown empties both lists.
 */
export class RuntimeShutdownRegistry {
  #cycles: Stopper[] = []
  #sessions: Stopper[] = []

  /** `name` is a stable label for diagnostics, never a path or an id. */
  registerCycle(name: string, stop: () => void): void {
    this.#cycles.push({ name, stop })
  }

  registerSession(name: string, dispose: () => void): void {
    this.#sessions.push({ name, stop: dispose })
  }

  stopCycles(): void {
    const cycles = this.#cycles
    this.#cycles = []
    stopAll(cycles)
  }

  disposeSessions(): void {
    const sessions = this.#sessions
    this.#sessions = []
    stopAll(sessions)
  }

  counts(): { cycles: number; sessions: number } {
    return { cycles: this.#cycles.length, sessions: this.#sessions.length }
  }
}

/** One that fails must not keep the others running. */
function stopAll(stoppers: Stopper[]): void {
  for (const { stop } of stoppers) {
    try {
      stop()
    } catch {
      // It is being abandoned either way.
    }
  }
}

export const runtimeShutdownRegistry = new RuntimeShutdownRegistry()
