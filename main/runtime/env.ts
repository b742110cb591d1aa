import { randomUUID } from 'node:crypto'
import { setTimeout as delay } from 'node:timers/promises'

/** Time, ids and waiting, handed in as the last argument of whatever needs them, so that a test can hold them still. */
export interface Env {
  /** Milliseconds since the Unix epoch. */
  now(): number
  /** Milliseconds that never go back, for measuring spans. */
  monotonic(): number
  uuid(): string
  /** Waits without keeping the process alive. */
  sleep(ms: number): Promise<void>
}

/** For what happens together: all of it bears the same time. */
export function atOneMoment(env: Env): Env {
  const now = env.now()
  return { ...env, now: () => now }
}

export const systemEnv: Env = {
  now: () => Date.now(),
  monotonic: () => performance.now(),
  uuid: () => randomUUID(),
  sleep: (ms) => delay(ms, undefined, { ref: false }),
}
