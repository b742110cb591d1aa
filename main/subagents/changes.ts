import { announceRunStates } from '../assistant/index.ts'

const waiting = new Set<() => void>()

/** Wakes whoever waits for a helper, and has every page read them again. Called after the write. */
export function tellHelpersChanged(): void {
  for (const wake of waiting) wake()
  announceRunStates()
}

/** The next change of any helper, or the end of the time. Rejects when nobody waits any longer. */
export function nextChange(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const leave = (settle: () => void) => () => {
      clearTimeout(timer)
      waiting.delete(wake)
      signal.removeEventListener('abort', abort)
      settle()
    }
    const wake = leave(resolve)
    const abort = leave(() => reject(signal.reason as Error))
    const timer = setTimeout(wake, ms)
    waiting.add(wake)
    signal.addEventListener('abort', abort, { once: true })
    if (signal.aborted) abort()
  })
}
