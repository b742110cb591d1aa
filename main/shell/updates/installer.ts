import type { BlockingWork, InstallAnswer, InstallFailure } from '../../../shared/updates/index.ts'
import { logErrorMetadata, type RuntimeLifecycle } from '../../runtime/index.ts'
import { holdForEnding } from '../application/ending.ts'

const QUIESCE_DEADLINE_MS = 10_000

/** What goes wrong once all work has been stopped. */
export type LateFailure = Extract<InstallFailure, 'SHUTDOWN_FAILED' | 'INSTALL_FAILED'>

interface InstallSteps {
  isDownloaded: () => boolean
  lifecycle: () => RuntimeLifecycle | undefined
  blockingWork: () => BlockingWork[]
  /** Saves what every window holds, and holds them still; false when one cannot save, and all go on. */
  freeze: () => Promise<boolean>
  startInstaller: () => Promise<void>
  /** Ends this process. */
  end: () => Promise<void>
  /** Resolves when the author has read it. */
  announceFailure: (failure: LateFailure, windowId: string) => Promise<void>
  startAnew: () => Promise<void>
}

const failed = (code: InstallFailure): InstallAnswer => ({ status: 'failed', code })

/**
 * Installing ends the program. Until all work has been stopped everything can go on as it was; after that the program has to
 * start anew in any case.
 */
export class UpdateInstaller {
  readonly #steps: InstallSteps
  #flight: Promise<InstallAnswer> | undefined

  constructor(steps: InstallSteps) {
    this.#steps = steps
  }

  /** Whoever asks meanwhile gets the same answer. */
  install(windowId: string): Promise<InstallAnswer> {
    this.#flight ??= this.#install(windowId).finally(() => (this.#flight = undefined))
    return this.#flight
  }

  async #install(windowId: string): Promise<InstallAnswer> {
    const { isDownloaded, lifecycle, blockingWork, freeze } = this.#steps
    if (!isDownloaded()) return failed('NOT_DOWNLOADED')
    const runtime = lifecycle()
    if (!runtime) return failed('RUNTIME_UNAVAILABLE')
    const verdict = await holdForEnding(runtime, freeze, {
      reason: 'update',
      deadlineMs: QUIESCE_DEADLINE_MS,
    })
    if (verdict.status === 'refused_active_work')
      return { status: 'blocked', activeKinds: verdict.activeKinds, targets: blockingWork() }
    if (verdict.status === 'failed') return failed('ADMISSION_FAILED')
    if (verdict.status === 'unsaved') return failed('SAVE_FAILED')
    const failure = await this.#replaceProgram(verdict.stopWork)
    return failure ? this.#startAnew(failure, windowId) : { status: 'installing' }
  }

  async #replaceProgram(
    stopWork: () => ReturnType<RuntimeLifecycle['prepareForExit']>,
  ): Promise<LateFailure | undefined> {
    const { startInstaller, end } = this.#steps
    let failure: LateFailure = 'SHUTDOWN_FAILED'
    try {
      if ((await stopWork()).status !== 'closed') return failure
      failure = 'INSTALL_FAILED'
      await startInstaller()
    } catch (error) {
      logErrorMetadata('[updates] The update could not be installed', error, { ids: { code: failure } })
      return failure
    }
    await end()
    return undefined
  }

  async #startAnew(failure: LateFailure, windowId: string): Promise<InstallAnswer> {
    const { announceFailure, startAnew } = this.#steps
    await announceFailure(failure, windowId).catch((error: unknown) =>
      logErrorMetadata('[updates] The author could not be told', error, { ids: { code: failure } }),
    )
    await startAnew()
    return failed(failure)
  }
}
