import { EXECUTION_DRAIN_TIMEOUT_MS } from '../../runtime/index.ts'

/**
 * What a call touches. A path is a list of names from the general to the particular; whoever writes one keeps all others
 * away from it and from what lies below.
 */
export type ToolResourceAccess =
  | { mode: 'coordination' }
  | { mode: 'exclusive' }
  | { mode: 'shared'; reads?: readonly ResourcePath[]; writes?: readonly ResourcePath[] }
export type ResourcePath = readonly string[]

/** A call that would wait behind one that nobody waits for any longer and that has not ended. */
export class ToolResourcePendingError extends Error {
  override name = 'ToolResourcePendingError'
  constructor() {
    super("An earlier call on this object hasn't finished. Do other work first, then try again.")
  }
}

interface SlotLease {
  release(): void
  /** The call was given up. If its body doesn't end soon, those behind it are refused. */
  beginDrain(): void
}

interface Entry {
  access: ToolResourceAccess
  isStalled: boolean
  grant(): void
  refuse(): void
}

interface Scope {
  running: Set<Entry>
  queued: Entry[]
}

/** Lets the calls of a run, and of the agents that it sent out, share a few places; who comes first goes first. */
export class ToolExecutionScheduler {
  readonly #scopes = new Map<string, Scope>()
  readonly #policy: { maxConcurrent: number; maxQueued: number; drainMs: number }

  constructor(policy = { maxConcurrent: 8, maxQueued: 64, drainMs: EXECUTION_DRAIN_TIMEOUT_MS }) {
    this.#policy = policy
  }

  acquire(rootRunId: string, access: ToolResourceAccess, signal: AbortSignal): Promise<SlotLease> {
    if (access.mode === 'coordination') return Promise.resolve({ release() {}, beginDrain() {} })
    const scope = this.#scopes.get(rootRunId) ?? { running: new Set(), queued: [] }
    return new Promise((resolve, reject) => {
      signal.throwIfAborted()
      if (scope.queued.length >= this.#policy.maxQueued)
        throw new Error('工具执行队列已满，请等待当前工作完成后继续。')
      this.#scopes.set(rootRunId, scope)
      const pump = () => this.#pump(rootRunId, scope)
      const leave = () => {
        scope.queued = scope.queued.filter((other) => other !== entry)
        reject(signal.reason)
        pump()
      }
      const entry: Entry = {
        access,
        isStalled: false,
        grant: () => {
          signal.removeEventListener('abort', leave)
          scope.running.add(entry)
          resolve(this.#leaseOf(entry, scope, pump))
        },
        refuse: () => {
          signal.removeEventListener('abort', leave)
          reject(new ToolResourcePendingError())
        },
      }
      signal.addEventListener('abort', leave, { once: true })
      scope.queued.push(entry)
      pump()
    })
  }

  #leaseOf(entry: Entry, scope: Scope, pump: () => void): SlotLease {
    let timer: NodeJS.Timeout | undefined
    return {
      release() {
        clearTimeout(timer)
        if (scope.running.delete(entry)) pump()
      },
      beginDrain: () => {
        if (timer || !scope.running.has(entry)) return
        timer = setTimeout(() => {
          entry.isStalled = true
          pump()
        }, this.#policy.drainMs)
        timer.unref()
      },
    }
  }

  #pump(rootRunId: string, scope: Scope): void {
    const { maxConcurrent } = this.#policy
    const stalled = [...scope.running].filter(({ isStalled }) => isStalled)
    const isStuck = stalled.length >= maxConcurrent
    const waiting: Entry[] = []
    for (const entry of scope.queued) {
      const isBlocked = (other: Entry) => conflict(entry.access, other.access)
      if (isStuck || stalled.some(isBlocked)) entry.refuse()
      else if (
        scope.running.size >= maxConcurrent ||
        [...scope.running].some(isBlocked) ||
        waiting.some(isBlocked)
      )
        waiting.push(entry)
      else entry.grant()
    }
    scope.queued = waiting
    if (scope.running.size === 0 && waiting.length === 0) this.#scopes.delete(rootRunId)
  }
}

function conflict(one: ToolResourceAccess, other: ToolResourceAccess): boolean {
  if (one.mode === 'coordination' || other.mode === 'coordination') return false
  if (one.mode === 'exclusive' || other.mode === 'exclusive') return true
  const touched = ({ reads = [], writes = [] }: typeof one) => [...reads, ...writes]
  const meet = (written: readonly ResourcePath[] = [], paths: readonly ResourcePath[]) =>
    written.some((path) => paths.some((place) => beginsWith(path, place) || beginsWith(place, path)))
  return meet(one.writes, touched(other)) || meet(other.writes, touched(one))
}

const beginsWith = (path: ResourcePath, start: ResourcePath): boolean =>
  start.every((name, index) => path[index] === name)

export const toolExecutionScheduler = new ToolExecutionScheduler()
