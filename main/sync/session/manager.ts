import { systemEnv, warnErrorMetadata } from '../../runtime/index.ts'
import { CONTINUE_MS, LAST_CYCLES_MS, WRITTEN_MS } from './limits.ts'
import type { CloudSyncSession } from './session.ts'

/** Why there is no session. */
export type SyncRejection = 'not-logged-in' | 'not-opted-in' | 'vault-mismatch'

interface ManagerOptions {
  getCurrentUserId(): string | null
  /** Answers the way to stop listening. */
  onAuthStateChanged(listener: (userId: string | null) => void): () => void
  isCloudSyncEnabled(): boolean
  /** Binds the data of this device to a user, unless it is bound: false when somebody else has it. */
  claimVault(userId: string): Promise<boolean>
  openSession(userId: string): CloudSyncSession
}

interface Cycle {
  /** Cycles with the same key never run at the same time. */
  mutexKey: string
  run: (session: CloudSyncSession) => Promise<void>
}

interface DrivenCycle extends Cycle {
  intervalMs: number
  /** Whether a run that went well has left work. */
  shouldContinue?: (session: CloudSyncSession) => boolean
}

/**
 * Decides whether cloud sync may work: somebody is signed in, has switched it on, and the data here is theirs. While all
 * of that holds there is one session, and the cycles run.
 */
export class CloudSyncSessionManager {
  readonly #options: ManagerOptions
  readonly #cyclesInFlight = new Map<string, Promise<void>>()
  readonly #drivenTicks = new Set<() => void>()
  /** By the keys of their cycles. */
  readonly #drivenRuns = new Map<string, Cycle['run']>()
  readonly #stopListening: () => void
  #session: CloudSyncSession | undefined
  #restoring: CloudSyncSession | undefined
  #lastRejection: SyncRejection | undefined
  /** Reconciling waits for the database, so one follows the other. */
  #reconciling: Promise<void> = Promise.resolve()
  #isDisposed = false

  constructor(options: ManagerOptions) {
    this.#options = options
    this.#stopListening = options.onAuthStateChanged((userId) => {
      if (this.#session && this.#session.userId !== userId) this.#dropSession()
      void this.reevaluate()
    })
  }

  /** Called whenever something may have changed on which a session depends. Never rejects. */
  reevaluate(): Promise<void> {
    this.#reconciling = this.#reconciling
      .then(() => this.#reconcile())
      // What could not be decided stays as it is.
      .catch((error: unknown) => warnErrorMetadata('[sync] Nobody knows whether sync may work', error))
    return this.#reconciling
  }

  getCurrentSession(): CloudSyncSession | undefined {
    return this.#session?.isCurrent() ? this.#session : undefined
  }

  /** Why there is no session; undefined while there is one. */
  getLastRejectionReason(): SyncRejection | undefined {
    return this.#lastRejection
  }

  async #reconcile(): Promise<void> {
    if (this.#isDisposed) return
    const userId = this.#options.getCurrentUserId()
    const rejection = userId === null ? 'not-logged-in' : await this.#rejectionOf(userId)
    // Whoever has signed in or out meanwhile is reconciled next.
    if (this.#isDisposed || this.#options.getCurrentUserId() !== userId) return
    this.#lastRejection = rejection
    if (rejection || userId === null) {
      this.#dropSession()
      return
    }
    if (this.getCurrentSession()) return
    this.#dropSession()
    this.#session = this.#options.openSession(userId)
    this.runAll()
  }

  /** Begins every cycle now, if there is a session. */
  runAll(): void {
    for (const tick of this.#drivenTicks) tick()
  }

  /** The data is claimed last, and so never for somebody who did not switch sync on. */
  async #rejectionOf(userId: string): Promise<SyncRejection | undefined> {
    if (!this.#options.isCloudSyncEnabled()) return 'not-opted-in'
    return (await this.#options.claimVault(userId)) ? undefined : 'vault-mismatch'
  }

  #dropSession(): void {
    this.#session?.revoke()
    this.#session = undefined
  }

  /** Whoever comes while a cycle of that key runs waits for that one, and hears how it went. */
  runExclusiveCycle(mutexKey: string, body: () => Promise<void>): Promise<void> {
    const inFlight = this.#cyclesInFlight.get(mutexKey)
    if (inFlight) return inFlight
    const run = body().finally(() => this.#cyclesInFlight.delete(mutexKey))
    this.#cyclesInFlight.set(mutexKey, run)
    return run
  }

  /** Waits for a cycle of that key that is under way, and then runs another one. */
  async runAfterCycle(mutexKey: string, body: () => Promise<void>): Promise<void> {
    for (let other = this.#cyclesInFlight.get(mutexKey); other; other = this.#cyclesInFlight.get(mutexKey))
      await other.catch(() => {})
    await this.runExclusiveCycle(mutexKey, body)
  }

  /** For whoever wants something from the cloud while sync is off; undefined when the data here is not theirs. */
  async openRestoreSession(): Promise<CloudSyncSession | undefined> {
    const userId = this.#options.getCurrentUserId()
    if (userId === null || !(await this.#options.claimVault(userId)) || this.#isDisposed) return undefined
    const session = this.#options.openSession(userId)
    this.#restoring?.revoke()
    this.#restoring = session
    return session
  }

  /** Runs a cycle now and then while there is a session, and answers what stops that. */
  driveSessionCycle({ intervalMs, mutexKey, run, shouldContinue }: DrivenCycle): () => void {
    let continuation: NodeJS.Timeout | undefined
    let isStopped = false
    const tick = () => {
      const session = this.getCurrentSession()
      if (!session || isStopped) return
      clearTimeout(continuation)
      this.runExclusiveCycle(mutexKey, () => run(session))
        .then(() => {
          if (isStopped || !session.isCurrent() || !shouldContinue?.(session)) return
          clearTimeout(continuation)
          continuation = setTimeout(tick, CONTINUE_MS)
        })
        // The cycle keeps how it went.
        .catch(() => {})
    }
    const timer = setInterval(tick, intervalMs)
    this.#drivenTicks.add(tick)
    this.#drivenRuns.set(mutexKey, run)
    tick()
    return () => {
      isStopped = true
      clearTimeout(continuation)
      clearInterval(timer)
      this.#drivenTicks.delete(tick)
      this.#drivenRuns.delete(mutexKey)
    }
  }

  /** The first result is called when something was written, and a cycle begins soon after; the second one stops that. */
  runWhenWritten({ mutexKey, run }: Cycle): [noteWriting: () => void, stop: () => void] {
    let timer: NodeJS.Timeout | undefined
    const begin = () => {
      timer = undefined
      const session = this.getCurrentSession()
      if (!session) return
      let hasRun = false
      const body = () => {
        hasRun = true
        return run(session)
      }
      this.runExclusiveCycle(mutexKey, body)
        // One that was on its way already may have missed it.
        .then(() => hasRun || noteWriting())
        // The cycle keeps how it went.
        .catch(() => {})
    }
    const noteWriting = () => {
      if (this.getCurrentSession()) timer ??= setTimeout(begin, WRITTEN_MS)
    }
    return [noteWriting, () => clearTimeout(timer)]
  }

  /** Brings away what was written last, one cycle after the other, before the program ends. Nobody waits long for that. */
  async runLastCycles(mutexKeys: readonly string[]): Promise<void> {
    const session = this.getCurrentSession()
    if (!session) return
    const runAll = async () => {
      for (const key of mutexKeys) {
        const run = this.#drivenRuns.get(key)
        if (run) await this.runAfterCycle(key, () => run(session))
      }
    }
    // What does not get away now goes with the next start.
    await Promise.race([runAll().catch(() => {}), systemEnv.sleep(LAST_CYCLES_MS)])
  }

  dispose(): void {
    this.#isDisposed = true
    this.#restoring?.revoke()
    this.#stopListening()
    this.#dropSession()
  }
}
