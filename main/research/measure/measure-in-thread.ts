import { join } from 'node:path'
import { runThread, ThreadFailedError, workerSupervisor } from '../../runtime/index.ts'
import type { MeasureAnswer, MeasuredReport, MeasureJob } from './measure-worker.ts'

/** A long book takes seconds. */
const TIMEOUT_MS = 120_000

/**
 * Holds the quotations of a report against what was read, and measures that, while everything else goes on. A quotation that
 * isn't there answers `mismatch`, in words for the model. Fails with a `ThreadFailedError` when the signal says so.
 */
export async function measureReport(
  job: MeasureJob,
  signal?: AbortSignal,
  supervisor: Pick<typeof workerSupervisor, 'spawn'> = workerSupervisor,
): Promise<MeasuredReport | { mismatch: string }> {
  const entry = { file: join(import.meta.dirname, 'measure-worker.js') }
  const spec = { name: 'report-measure', category: 'internal', activeWorkKind: null, entry } as const
  const thread = signal?.aborted
    ? null
    : runThread<MeasureAnswer>({ ...spec, job: { ...job } }, { timeoutMs: TIMEOUT_MS }, supervisor)
  if (!thread) throw new ThreadFailedError('stopped')
  const stop = () => thread.stop()
  signal?.addEventListener('abort', stop, { once: true })
  try {
    const answer = await thread.answer
    if (answer.ok) return answer.report
    if ('mismatch' in answer) return answer
    throw new Error(answer.error)
  } finally {
    signal?.removeEventListener('abort', stop)
  }
}
