import { Worker } from 'node:worker_threads'
import { type Env, systemEnv } from '../env.ts'
import { type ActiveWorkKind, normalizeActiveWorkKinds } from './active-work.ts'
import { type RuntimeAdmissionGate, runtimeAdmissionGate, type WorkLease } from './admission-gate.ts'

const DRAIN_POLL_INTERVAL_MS = 20

export interface WorkerSpawnSpec {
  /** A stable label of the kind of worker; never a path, an id or anything of the author's. */
  name: string
  /** Author-visible work may be asked about before the program ends; internal work never is. */
  category: 'author_visible' | 'internal'
  activeWorkKind: ActiveWorkKind | null
  entry: { file: string } | { inlineSource: string }
  /** Copied into the thread, which reads its whole job from it. */
  job: Record<string, unknown>
}

interface SupervisedWorker {
  worker: Worker
  handle: {
    readonly name: string
    readonly category: WorkerSpawnSpec['category']
    /** The thread has ended by itself. */
    settle(): void
    /** Ends the thread if it still runs. */
    abort(): void
  }
}

interface Entry extends Pick<WorkerSpawnSpec, 'name' | 'category' | 'activeWorkKind'> {
  terminate(): void
  lease: WorkLease | null
}

type CreateWorker = (spec: WorkerSpawnSpec) => Worker

/** The only way to start a worker thread; it knows every one that is alive and can end them all. */
export class ProcessWorkerSupervisor {
  readonly #gate: RuntimeAdmissionGate
  readonly #createWorker: CreateWorker
  readonly #env: Env
  readonly #entries = new Map<number, Entry>()
  #nextId = 1

  constructor(
    {
      gate = runtimeAdmissionGate,
      createWorker = startThread,
    }: { gate?: RuntimeAdmissionGate; createWorker?: CreateWorker } = {},
    env: Env = systemEnv,
  ) {
    this.#gate = gate
    this.#createWorker = createWorker
    this.#env = env
  }

  /** Null means refused: the program is ending, and the caller says so in its own words. */
  spawn(spec: WorkerSpawnSpec): SupervisedWorker | null {
    let lease: WorkLease | null = null
    if (spec.category === 'author_visible' && spec.activeWorkKind) {
      lease = this.#gate.enter(spec.activeWorkKind)
      if (!lease) return null
    } else if (this.#gate.isIntakeClosed()) {
      return null
    }
    let worker: Worker
    try {
      worker = this.#createWorker(spec)
    } catch (error) {
      lease?.release()
      throw error
    }
    const id = this.#nextId++
    const { name, category, activeWorkKind } = spec
    this.#entries.set(id, { name, category, activeWorkKind, lease, terminate: () => void worker.terminate() })
    return {
      worker,
      handle: {
        name,
        category,
        settle: () => void this.#remove(id),
        abort: () => this.#remove(id)?.terminate(),
      },
    }
  }

  #remove(id: number): Entry | undefined {
    const entry = this.#entries.get(id)
    this.#entries.delete(id)
    entry?.lease?.release()
    return entry
  }

  activeAuthorWorkKinds(): ActiveWorkKind[] {
    const visible = [...this.#entries.values()].filter((entry) => entry.category === 'author_visible')
    return normalizeActiveWorkKinds(visible.flatMap((entry) => entry.activeWorkKind ?? []))
  }

  countActive(category?: WorkerSpawnSpec['category']): number {
    return [...this.#entries.values()].filter((entry) => !category || entry.category === category).length
  }

  abortInternal(): number {
    return this.abortWhere((entry) => entry.category === 'internal')
  }

  abortAll(): number {
    return this.abortWhere(() => true)
  }

  abortWhere(
    match: (entry: Pick<WorkerSpawnSpec, 'name' | 'category' | 'activeWorkKind'>) => boolean,
  ): number {
    const matching = [...this.#entries].filter(([, entry]) => match(entry))
    for (const [id] of matching) this.#remove(id)?.terminate()
    return matching.length
  }

  /** Whether no worker was left before the time had passed. */
  async drain(timeoutMs: number): Promise<boolean> {
    const deadline = this.#env.monotonic() + Math.max(0, timeoutMs)
    while (this.#entries.size > 0) {
      if (this.#env.monotonic() >= deadline) return false
      await this.#env.sleep(DRAIN_POLL_INTERVAL_MS)
    }
    return true
  }
}

function startThread({ entry, job }: WorkerSpawnSpec): Worker {
  return 'file' in entry
    ? new Worker(entry.file, { workerData: job })
    : new Worker(entry.inlineSource, { workerData: job, eval: true })
}

export const workerSupervisor = new ProcessWorkerSupervisor()
