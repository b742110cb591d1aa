import { join } from 'node:path'
import { WebFetchError } from '../../network/index.ts'
import { runThread } from '../../runtime/index.ts'
import type { PageAnswer, PageJob } from './page-text.ts'

const TIMEOUT_MS = 30_000

/** Reads a page off the main loop, however short it is: whoever wrote it may have meant to hold the program up. */
export async function readPageInThread(job: PageJob, signal: AbortSignal): Promise<PageAnswer> {
  signal.throwIfAborted()
  const entry = { file: join(import.meta.dirname, 'page-worker.js') }
  const spec = {
    name: 'web-page',
    category: 'internal',
    activeWorkKind: null,
    entry,
    job: { ...job },
  } as const
  const thread = runThread<PageAnswer>(spec, { timeoutMs: TIMEOUT_MS })
  if (!thread) throw new WebFetchError('aborted', 'stopped')
  const stop = () => thread.stop()
  signal.addEventListener('abort', stop, { once: true })
  try {
    return await thread.answer
  } catch {
    throw new WebFetchError('parse', 'unreadable')
  } finally {
    signal.removeEventListener('abort', stop)
  }
}
