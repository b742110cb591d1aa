import { setImmediate as nextTurn } from 'node:timers/promises'
import { systemEnv } from './env.ts'

/** Whoever pressed a key so recently is still typing. */
const TYPING_MS = 1_000
/** Nobody waits longer for the next key. */
const REST_MS = 100

let typedAt = -Infinity
const waiting = new Set<() => void>()

/** Called when the words of a key are saved. */
export function noteKey(): void {
  typedAt = systemEnv.monotonic()
  const [first] = waiting
  first?.()
}

/**
 * Lets everything else have its turn. While somebody types, work that can wait goes on right behind a key, one piece at a
 * time: then the next key is still to come, and finds the program idle.
 */
export async function giveWay(): Promise<void> {
  if (systemEnv.monotonic() - typedAt < TYPING_MS)
    await new Promise<void>((resolve) => {
      const goOn = () => {
        waiting.delete(goOn)
        resolve()
      }
      waiting.add(goOn)
      void systemEnv.sleep(REST_MS).then(goOn)
    })
  await nextTurn()
}
