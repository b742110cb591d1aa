import { setImmediate as nextTurn } from 'node:timers/promises'
import { systemEnv } from './env.ts'

/** Lets everything else have its turn whenever this many milliseconds have passed. */
export function pauseEvery(sliceMs: number): () => Promise<void> {
  let started = systemEnv.monotonic()
  return async () => {
    if (systemEnv.monotonic() - started < sliceMs) return
    await nextTurn()
    started = systemEnv.monotonic()
  }
}
