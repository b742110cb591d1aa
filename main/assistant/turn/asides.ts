import { logErrorMetadata, runtimeAdmissionGate } from '../../runtime/index.ts'

interface Aside {
  sessionId: string
  abort: AbortController
  done: Promise<unknown>
}

/** What is done for a conversation beside its runs. It holds up nobody who quits, and ends before the database closes. */
const asides = new Set<Aside>()

/** Null when the program is about to go down. */
export function runAside<T>(sessionId: string, job: (signal: AbortSignal) => Promise<T>): Promise<T> | null {
  if (runtimeAdmissionGate.isIntakeClosed()) return null
  const abort = new AbortController()
  const result = job(abort.signal)
  const aside: Aside = { sessionId, abort, done: result.catch(() => {}) }
  asides.add(aside)
  void aside.done.finally(() => asides.delete(aside))
  return result
}

/** For whoever waits for no answer. */
export function runUnattended(
  sessionId: string,
  what: string,
  job: (signal: AbortSignal) => Promise<unknown>,
): void {
  void runAside(sessionId, async (signal) => {
    try {
      await job(signal)
    } catch (error) {
      // What was ended on purpose has not failed.
      if (!signal.aborted) logErrorMetadata(`[assistant] ${what}`, error, { ids: { sessionId } })
    }
  })
}

export function abortAsides(sessionId?: string): void {
  for (const aside of asides) if (!sessionId || aside.sessionId === sessionId) aside.abort.abort()
}

export async function asidesSettled(): Promise<void> {
  await Promise.all([...asides].map(({ done }) => done))
}
