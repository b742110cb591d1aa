import { join } from 'node:path'
import { WebFetchError } from '../../network/index.ts'
import { runThread } from '../../runtime/index.ts'
import { type PageAnswer, type PageJob, type PageText, readPageText } from './page-text.ts'

/** Below, a thread takes longer to start than the page to read. */
const LONG_PAGE = 200_000
const TIMEOUT_MS = 30_000

/** What a page says; a long one is read off the main loop. */
export async function extractPage(job: PageJob, signal: AbortSignal): Promise<PageText> {
  const answer = await (job.source.length < LONG_PAGE ? readPageText(job) : readInThread(job, signal))
  if (answer.ok) return answer.page
  throw new WebFetchError(answer.code, answer.refusal)
}

async function readInThread(job: PageJob, signal: AbortSignal): Promise<PageAnswer> {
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
