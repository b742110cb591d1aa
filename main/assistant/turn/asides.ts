import { logErrorMetadata, runtimeAdmissionGate } from '../../runtime/index.ts'

interface Aside {
  sessionId: string
  abort: AbortController
  done: Promise<unknown>
  /** Nobody waits for it. */
  isUnattended: boolean
}

/** What is done for a conversation beside its runs. It holds up nobody who quits, and ends before the database closes. */
const asides = new Set<Aside>()

/** Null when the program is about to go down. */
export function runAside<T>(
  sessionId: string,
  job: (signal: AbortSignal) => Promise<T>,
  isUnattended = false,
): Promise<T> | null {
  if (runtimeAdmissionGate.isIntakeClosed()) return null
  const abort = new AbortController()
  const result = job(abort.signal)
  const aside: Aside = { sessionId, abort, done: result.catch(() => {}), isUnattended }
  asides.add(aside)
  void aside.done.finally(() => asides.delete(aside))
  return result
}

/** For whoever waits for no answer. */
export async function runUnattended(
  sessionId: string,
  what: string,
  job: (signal: AbortSignal) => Promise<unknown>,
): Promise<void> {
  const quietly = async (signal: AbortSignal) => {
    try {
      await job(signal)
    } catch (error) {
      // What was ended on purpose has not failed.
      if (!signal.aborted) logErrorMetadata(`[assistant] ${what}`, error, { ids: { sessionId } })
    }
  }
  await runAside(sessionId, quietly, true)
}

/** An answer of the same conversation comes first: many servers take one request at a time. */
export function endUnattended(sessionId: string): void {
  for (const aside of asides) if (aside.isUnattended && aside.sessionId === sessionId) aside.abort.abort()
}

/** Answers whether somebody was waiting for one of them. */
export function abortAsides(sessionId?: string): boolean {
  const ending = [...asides].filter((aside) => !sessionId || aside.sessionId === sessionId)
  for (const { abort } of ending) abort.abort()
  return ending.some(({ isUnattended }) => !isUnattended)
}

export async function asidesSettled(): Promise<void> {
  await Promise.all([...asides].map(({ done }) => done))
}
