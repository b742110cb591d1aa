import { spawn } from 'node:child_process'
import { inFreshContext } from '../fresh-context.ts'
import type { Stop } from '../host.ts'
import { Listeners } from '../listeners.ts'

const SIGNALS = ['SIGTERM', 'SIGINT', 'SIGHUP'] as const
/** Ctrl+C comes from the terminal, and again from each process between it and this one that passes it on. */
const ECHO_MS = 1000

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

  #hear(isWanted: boolean) {
    for (const signal of SIGNALS) {
      process.off(signal, this.#come)
      if (isWanted) process.on(signal, this.#come)
    }
  }

  readonly #come = () => {
    if (this.#hasCome) return
    this.#hasCome = true
    // From then on another signal ends a program that hangs while it ends.
    setTimeout(() => this.#hear(false), ECHO_MS).unref()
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
