import {
  PRE_TERMINAL_RESET_CODES,
  type PreTerminalResetCode,
  type ResetAnswer,
  type ResetRevocation,
} from '../../../shared/device/index.ts'
import { logErrorMetadata, type PrepareForExitResult, type RuntimeLifecycle } from '../../runtime/index.ts'
import { holdForEnding } from '../application/ending.ts'

const QUIESCE_DEADLINE_MS = 15_000
/** Nobody waits longer for a backend out of reach. */
const REVOKE_TIMEOUT_MS = 5_000

/** Why a reset that had begun has cleared nothing. */
export type ResetFailure = 'QUIESCE_TIMED_OUT' | 'QUIESCE_FAILED' | 'RESET_JOURNAL_WRITE_FAILED'

interface ResetSteps {
  newResetId: () => string
  canMoveProfile: (resetId: string) => boolean
  lifecycle: () => RuntimeLifecycle | undefined
  /** Saves what every window holds, and holds them still; false when one cannot save, and all go on. */
  freeze: () => Promise<boolean>
  /** From then on the next start clears the device, whatever happens here. Throws when it could not be written. */
  arm: (resetId: string) => void
  revoke: (timeoutMs: number) => Promise<ResetRevocation>
  recordRevocation: (resetId: string, revocation: ResetRevocation) => void
  /** Resolves when the author has read it. */
  announceFailure: (failure: ResetFailure, windowId: string) => Promise<void>
  /** Ends this process. */
  startAnew: () => Promise<void>
}

type Quiesce = () => Promise<PrepareForExitResult>

const logFailure = (code: string, error: unknown) =>
  logErrorMetadata('[local-data-reset] reset could not be performed', error, { ids: { code } })

const refused = (code: string): ResetAnswer => {
  const known = PRE_TERMINAL_RESET_CODES.find((each): each is PreTerminalResetCode => each === code)
  return { status: 'failed_before_terminal', code: known ?? 'UNKNOWN' }
}

/**
 * The running program's half of a reset: it stops all work, writes down that the device is to be cleared, signs out in the
 * cloud and starts anew. Until that is written down, nothing on the disk has changed.
 */
export class LocalDataReset {
  readonly #steps: ResetSteps
  #flow: Promise<void> | undefined

  constructor(steps: ResetSteps) {
    this.#steps = steps
  }

  /** Answers once it is under way, or was refused and everything goes on. */
  async start(windowId: string): Promise<ResetAnswer> {
    const { newResetId, canMoveProfile, lifecycle, freeze } = this.#steps
    if (this.#flow) return { status: 'terminal_reset_started' }
    const runtime = lifecycle()
    if (!runtime) return refused('RUNTIME_UNAVAILABLE')
    const resetId = newResetId()
    if (!canMoveProfile(resetId)) return refused('DATA_FOLDER_FIXED')
    const verdict = await holdForEnding(runtime, freeze, { reason: 'reset', deadlineMs: QUIESCE_DEADLINE_MS })
    if (verdict.status === 'refused_active_work') return verdict
    if (verdict.status === 'failed') return refused(verdict.code)
    if (verdict.status === 'unsaved') return refused('SAVE_FAILED')
    this.#flow = this.#clear(resetId, windowId, verdict.stopWork)
    return { status: 'terminal_reset_started' }
  }

  /** Resolves when a reset that was started has done all it can here. */
  async whenTerminalFlowSettled(): Promise<void> {
    await this.#flow
  }

  async #clear(resetId: string, windowId: string, quiesce: Quiesce): Promise<void> {
    const { announceFailure, startAnew } = this.#steps
    const failure = (await this.#stopWork(quiesce)) ?? this.#arm(resetId)
    if (failure)
      await announceFailure(failure, windowId).catch((error: unknown) => logFailure(failure, error))
    else await this.#signOutInCloud(resetId)
    await startAnew()
  }

  async #stopWork(quiesce: Quiesce): Promise<ResetFailure | undefined> {
    try {
      const { status } = await quiesce()
      if (status === 'closed') return undefined
      return status === 'timed_out' ? 'QUIESCE_TIMED_OUT' : 'QUIESCE_FAILED'
    } catch (error) {
      logFailure('QUIESCE_FAILED', error)
      return 'QUIESCE_FAILED'
    }
  }

  #arm(resetId: string): ResetFailure | undefined {
    try {
      this.#steps.arm(resetId)
      return undefined
    } catch (error) {
      logFailure('RESET_JOURNAL_WRITE_FAILED', error)
      return 'RESET_JOURNAL_WRITE_FAILED'
    }
  }

  /** Whatever fails here, the device is cleared all the same, and the author hears of it after the start. */
  async #signOutInCloud(resetId: string): Promise<void> {
    const { revoke, recordRevocation } = this.#steps
    const revocation = await revoke(REVOKE_TIMEOUT_MS).catch((error: unknown): ResetRevocation => {
      logFailure('REMOTE_REVOKE_FAILED', error)
      return 'unconfirmed'
    })
    try {
      recordRevocation(resetId, revocation)
    } catch (error) {
      logFailure('RESET_JOURNAL_WRITE_FAILED', error)
    }
  }
}
