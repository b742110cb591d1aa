/*
 * Hands a reference document to a worker thread and turns the outcome into the parsed document or
 * an error with a code. The thread answers with one or the other itself, while a thread that fails
 * without an answer gets its code from CODES. An abort stops the thread and takes precedence over
 * whatever it answered.
 */
import { join } from 'node:path'
import { runThread, ThreadFailedError, workerSupervisor } from '../../runtime/index.ts'
import type { ParsedReferenceDocument, ReferenceImportErrorCode, ReferenceJob } from '../manuscripts/index.ts'

type Answer = { ok: true; document: ParsedReferenceDocument } | { ok: false; code: ReferenceImportErrorCode }

interface Surroundings {
  supervisor: Pick<typeof workerSupervisor, 'spawn'>
  entry: { file: string } | { inlineSource: string }
  timeoutMs: number
}

/** Reads a book off the main loop. Fails with a `ReferenceImportError`, and only when nothing of the thread runs any more. */
export async function parseReferenceInWorker(
  job: ReferenceJob,
  signal?: AbortSignal,
  {
    supervisor = workerSupervisor,
    entry = { file: join(import.meta.dirname, 'source-worker.js') },
    timeoutMs = 60_000,
  }: Partial<Surroundings> = {},
): Promise<ParsedReferenceDocument> {
  // A signal that is already aborted fires no further event, so the listener below would never
  // stop the thread.
  if (signal?.aborted) return refuse('cancelled')
  const spec = { name: 'reference-import', category: 'internal', activeWorkKind: null, entry } as const
  const thread = runThread<Answer>({ ...spec, job: { ...job } }, { timeoutMs }, supervisor)
  if (!thread) return refuse('cancelled')
  const stop = () => thread.stop()
  signal?.addEventListener('abort', stop, { once: true })
  const answer = await thread.answer.catch((error: unknown): Answer => {
    // An error of another kind counts as a crash and so comes out as invalid_document.
    const reason = error instanceof ThreadFailedError ? error.reason : 'crashed'
    return { ok: false, code: CODES[reason] }
  })
  signal?.removeEventListener('abort', stop)
  await thread.ended
  // The abort may come while the thread is still ending, after the listener is gone, so even a
  // finished document is given up here.
  if (signal?.aborted) return refuse('cancelled')
  return answer.ok ? answer.document : refuse(answer.code)
}

const CODES = { timed_out: 'timed_out', stopped: 'cancelled', crashed: 'invalid_document' } as const

/** The parsers come with the first refusal: a start needs neither. */
async function refuse(code: ReferenceImportErrorCode): Promise<never> {
  const { ReferenceImportError } = await import('../manuscripts/index.ts')
  throw new ReferenceImportError(code)
}
