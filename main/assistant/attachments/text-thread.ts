/*
 * Hands a job to a separate thread and waits at most a minute for its answer; a cancelled or
 * overlong job comes back as a failure code, while other errors reject.
 */
import { join } from 'node:path'
import type { PlainTextAnswer, PlainTextJob } from '../../novel/manuscripts/index.ts'
import { runThread, ThreadFailedError } from '../../runtime/index.ts'

const TIMEOUT_MS = 60_000

export type PlainTextMaker = (job: PlainTextJob) => Promise<PlainTextAnswer>

/** Off the main loop: a book takes seconds. */
export const makePlainText: PlainTextMaker = async (job) => {
  const thread = runThread<PlainTextAnswer>(
    {
      name: 'plain-text',
      category: 'internal',
      activeWorkKind: null,
      entry: { file: join(import.meta.dirname, 'plain-text-worker.js') },
      job: { ...job },
    },
    { timeoutMs: TIMEOUT_MS },
  )
  if (!thread) return { ok: false, code: 'cancelled' }
  return thread.answer.catch((error: unknown) => {
    // Only this reason becomes an answer; whatever else went wrong is thrown on to the caller.
    if (error instanceof ThreadFailedError && error.reason === 'timed_out')
      return { ok: false, code: 'timed_out' }
    throw error
  })
}
