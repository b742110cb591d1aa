import { type WorkerSpawnSpec, workerSupervisor } from './worker-supervisor.ts'

/** A thread that ended without an answer. */
export class ThreadFailedError extends Error {
  override name = 'ThreadFailedError'
  readonly reason: 'timed_out' | 'stopped' | 'crashed'
  readonly exitCode: number | undefined
  constructor(reason: ThreadFailedError['reason'], exitCode?: number, cause?: unknown) {
    super(`The thread ended without an answer: ${reason}`, { cause })
    this.reason = reason
    this.exitCode = exitCode
  }
}

export interface ThreadRun<Answer> {
  /** Rejects with a `ThreadFailedError` when the thread ends before it has answered. */
  answer: Promise<Answer>
  /** Resolves when nothing of the thread runs any more; its files and connections are closed then. */
  ended: Promise<void>
  tell(message: unknown): void
  stop(): void
}

/**
 * Starts a thread for one job. The first message that says whether it is `ok` is the answer and ends the thread;
 * others are news. Null means that the program is ending.
 */
export function runThread<Answer extends { ok: boolean }>(
  spec: WorkerSpawnSpec,
  { timeoutMs, hear }: { timeoutMs: number; hear?: (news: unknown) => void },
  supervisor: Pick<typeof workerSupervisor, 'spawn'> = workerSupervisor,
): ThreadRun<Answer> | null {
  const spawned = supervisor.spawn(spec)
  if (!spawned) return null
  const { worker, handle } = spawned
  const ended = new Promise<void>((resolve) => worker.once('exit', () => resolve()))
  const answer = new Promise<Answer>((resolve, reject) => {
    const timer = setTimeout(() => reject(new ThreadFailedError('timed_out')), timeoutMs)
    worker.on('message', (message: Answer | Record<string, unknown>) => {
      if (isAnswer<Answer>(message)) resolve(message)
      else hear?.(message)
    })
    worker.once('error', (error) => reject(new ThreadFailedError('crashed', undefined, error)))
    worker.once('exit', (exitCode) => {
      clearTimeout(timer)
      reject(new ThreadFailedError('stopped', exitCode))
    })
  }).finally(() => handle.abort())
  return { answer, ended, tell: (message) => worker.postMessage(message), stop: () => handle.abort() }
}

function isAnswer<Answer>(message: Answer | Record<string, unknown>): message is Answer {
  return typeof message === 'object' && message !== null && 'ok' in message
}
