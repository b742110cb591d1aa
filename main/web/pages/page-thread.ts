/*
 * Runs a worker file in a thread for one job, and returns its answer or throws a `WebFetchError`.
 * The signal stops the thread early, and a time limit goes with each run.
 */
import { join } from 'node:path'
import { WebFetchError } from '../../network/index.ts'
import { runThread } from '../../runtime/index.ts'
import type { PageAnswer, PageJob } from './page-text.ts'

const TIMEOUT_MS = 30_000

export const readPageInThread = (job: PageJob, signal: AbortSignal): Promise<PageAnswer> =>
  readInThread<PageAnswer>('page-worker', job, signal)

/** Reads a page off the main loop, however short it is: whoever wrote it may have meant to hold the program up. */
export async function readInThread<Answer extends { ok: boolean }>(
  worker: 'page-worker' | 'results-worker',
  job: object,
  signal: AbortSignal,
): Promise<Answer> {
  // A listener added after the abort would never be called, so this must come first.
  signal.throwIfAborted()
  const entry = { file: join(import.meta.dirname, `${worker}.js`) }
  const spec = {
    name: 'web-page',
    category: 'internal',
    activeWorkKind: null,
    entry,
    job: { ...job },
  } as const
  const thread = runThread<Answer>(spec, { timeoutMs: TIMEOUT_MS })
  if (!thread) throw new WebFetchError('aborted', 'stopped')
  const stop = () => thread.stop()
  signal.addEventListener('abort', stop, { once: true })
  try {
    // Without `await`, a failed answer would slip past the catch, and the listener would be
    // removed too early.
    return await thread.answer
  } catch {
    throw new WebFetchError('parse', 'unreadable')
  } finally {
    signal.removeEventListener('abort', stop)
  }
}
