import { spawn } from 'node:child_process'
import { inFreshContext } from '../fresh-context.ts'
import type { Stop } from '../host.ts'
import { Listeners } from '../listeners.ts'

const SIGNALS = ['SIGTERM', 'SIGINT', 'SIGHUP'] as const

/** Signals that tell this process to end. Without a listener they end it at once, as they do any process. */
export class SystemEnd {
  readonly #listeners = new Listeners<[]>()
  #hasCome = false

  add(listener: () => void): Stop {
    if (this.#listeners.isEmpty) inFreshContext(() => this.#hear(true))
    const stop = this.#listeners.add(listener)
    return () => {
      stop()
      if (this.#listeners.isEmpty) this.#hear(false)
    }
  }

  // Heard once: the same signal again ends a program that hangs while it ends.
  #hear(isWanted: boolean) {
    for (const signal of SIGNALS) {
      process.off(signal, this.#come)
      if (isWanted) process.once(signal, this.#come)
    }
  }

  readonly #come = () => {
    if (this.#hasCome) return
    this.#hasCome = true
    this.#listeners.call()
  }
}

/**
 * Starts the program anew and ends this process; its browser ends with it, because the pipe between them
 * closes.
 */
export function relaunch(command: readonly string[], args: readonly string[]): never {
  const [program = process.execPath, ...first] = command
  spawn(program, [...first, ...args], { detached: true, stdio: 'inherit' }).unref()
  process.exit(0)
}
