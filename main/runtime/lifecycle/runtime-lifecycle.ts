/*
 * Decides whether an account runtime may end, and then ends it phase by phase. A call of
 * prepareForExit joins the run under way or starts one; the run takes the exclusive hold on the
 * gate, or the one its caller brings, and sends each phase through runPhase, which turns success,
 * failure and timeout into a StepOutcome. A quit passes over a bad outcome, while any other reason
 * stops there and returns it. Once admitted, the hold is not released here, so intake stays
 * closed.
 */
import { type ActiveWorkKind, normalizeActiveWorkKinds } from '../admission/active-work.ts'
import type { ExclusiveHold, RuntimeAdmissionGate } from '../admission/admission-gate.ts'
import type { ProcessWorkerSupervisor } from '../admission/worker-supervisor.ts'
import type { CloseOutcome } from '../database/local-database.ts'
import { type Env, systemEnv } from '../env.ts'
import {
  DEFAULT_DATABASE_CLOSE_MS,
  DEFAULT_RECOVERY_SPOOL_MS,
  DEFAULT_TOOL_DRAIN_MS,
  WORKER_DRAIN_MS,
} from './limits.ts'

export type QuiesceReason = 'quit' | 'account-switch' | 'update' | 'reset'
/** "cancel" ends active work; "refuse" lets any active work refuse the action before anything is stopped. */
export type ActiveWorkPolicy = 'cancel' | 'refuse'

/**
 * What was found at admission stays with the hold: hadActiveWork later decides whether runs are
 * cancelled and marked as interrupted, even if they have ended by then.
 */
export interface TerminalAdmission {
  hold: ExclusiveHold
  hadActiveWork: boolean
}

type AdmissionVerdict =
  | { status: 'admitted'; admission: TerminalAdmission }
  | { status: 'refused_active_work'; activeKinds: ActiveWorkKind[] }
  | { status: 'failed'; code: string }

/**
 * The keys are also the phase names of the type below, so a new phase needs a code here before it
 * compiles.
 */
const PHASE_ERROR_CODE = {
  admit: 'ADMIT_FAILED',
  silence_producers: 'SILENCE_PRODUCERS_FAILED',
  drain_executions: 'DRAIN_EXECUTIONS_FAILED',
  mark_interrupted: 'MARK_INTERRUPTED_FAILED',
  stop_schedulers: 'STOP_SCHEDULERS_FAILED',
  flush_recovery_spool: 'FLUSH_RECOVERY_SPOOL_FAILED',
  close_database: 'CLOSE_DATABASE_FAILED',
} as const
type QuiescePhase = keyof typeof PHASE_ERROR_CODE

export type PrepareForExitResult =
  | { status: 'closed' }
  | { status: 'timed_out'; phase: QuiescePhase }
  | { status: 'failed'; phase: QuiescePhase; code: string }
  | { status: 'refused_active_work'; activeKinds: ActiveWorkKind[] }

export interface PrepareForExitInput {
  reason: QuiesceReason
  activeWorkPolicy: ActiveWorkPolicy
  deadlineMs: number
  /** A caller that had work to do between admission and shutdown brings its own. */
  admission?: TerminalAdmission
}

export interface RuntimeLifecycleDeps {
  gate: Pick<RuntimeAdmissionGate, 'tryAcquireExclusive' | 'leasedKinds'>
  workers: Pick<ProcessWorkerSupervisor, 'activeAuthorWorkKinds' | 'abortInternal' | 'drain'>
  probes: {
    countActiveAssistantRuns(): number
    countWaitingForAuthorRuns(): number
    countActiveGenerationStreams(): number
    countActiveConsistencyReviews?(): number
    isVoiceCapturing(): boolean
  }
  producers: {
    cancelAssistantTasks(): void
    cancelSubagents(): void
    cancelGenerationStreams(): void
    stopVoiceCapture(): void | Promise<void>
    abortWorkers(): void
  }
  drainToolExecutions(timeoutMs: number): Promise<void>
  markInterrupted(): Promise<void>
  sendLastChanges?(): Promise<void>
  stopBackgroundCycles(): void
  drainWebResources?(): Promise<void>
  disposeConsistencyScheduler(): void
  disposeSessions(): void
  flushChapterRecoverySpool(timeoutMs: number): Promise<void>
  closeDatabase(deadlineMs: number): Promise<CloseOutcome>
  logPhaseFailure?(phase: QuiescePhase, error: unknown): void
  budgets?: Partial<Record<'toolDrainMs' | 'recoverySpoolMs' | 'databaseCloseMs', number>>
}

export interface RuntimeLifecycle {
  admitTerminalAction(input: { activeWorkPolicy: ActiveWorkPolicy }): AdmissionVerdict
  prepareForExit(input: PrepareForExitInput): Promise<PrepareForExitResult>
}

/** Quitting goes on whatever fails; the others must know that nothing is left running. */
function timeoutPolicyFor(reason: QuiesceReason): 'abort' | 'best_effort' {
  return reason === 'quit' ? 'best_effort' : 'abort'
}

type StepOutcome = { ok: true } | { ok: false; result: PrepareForExitResult }

/**
 * Takes one account runtime down, in a fixed order of phases within one deadline: first whatever produces
 * work, then what is in flight, then the background, and the database last. It runs once; later callers
 * get the same answer.
 */
export function createApplicationRuntimeLifecycle(
  deps: RuntimeLifecycleDeps,
  env: Env = systemEnv,
): RuntimeLifecycle {
  const { gate, workers, probes, producers } = deps
  const budgets = {
    toolDrainMs: DEFAULT_TOOL_DRAIN_MS,
    recoverySpoolMs: DEFAULT_RECOVERY_SPOOL_MS,
    databaseCloseMs: DEFAULT_DATABASE_CLOSE_MS,
    ...deps.budgets,
  }
  // The run that later callers share. It stays set after the run has ended, which is how they get
  // the same answer.
  let inFlight: Promise<PrepareForExitResult> | undefined

  function reportFailure(phase: QuiescePhase, error: unknown): void {
    try {
      deps.logPhaseFailure?.(phase, error)
    } catch {
      // A log that fails must not change the outcome of the shutdown.
    }
  }

  // A probe that throws is not caught here: admitTerminalAction then reports a failure instead of
  // taking the runtime for idle. A missing review probe counts as 0.
  function activeWork(): ActiveWorkKind[] {
    const observed: [boolean, ActiveWorkKind][] = [
      [probes.countActiveAssistantRuns() > 0, 'assistant_run'],
      [probes.countWaitingForAuthorRuns() > 0, 'waiting_for_author'],
      [probes.countActiveGenerationStreams() > 0, 'generation_stream'],
      [(probes.countActiveConsistencyReviews?.() ?? 0) > 0, 'consistency_review'],
      [probes.isVoiceCapturing(), 'voice_capture'],
    ]
    return normalizeActiveWorkKinds([
      ...gate.leasedKinds(),
      ...workers.activeAuthorWorkKinds(),
      ...observed.flatMap(([isActive, kind]) => (isActive ? [kind] : [])),
    ])
  }

  function admitTerminalAction({
    activeWorkPolicy,
  }: {
    activeWorkPolicy: ActiveWorkPolicy
  }): AdmissionVerdict {
    // The hold comes before the count, so that no new work is let in between the two. The refusal
    // and the failed count below give it back; only an admitted action keeps it.
    const hold = gate.tryAcquireExclusive()
    if (!hold) return { status: 'failed', code: 'ADMISSION_UNAVAILABLE' }
    let activeKinds: ActiveWorkKind[]
    try {
      activeKinds = activeWork()
    } catch (error) {
      reportFailure('admit', error)
      hold.release()
      return { status: 'failed', code: PHASE_ERROR_CODE.admit }
    }
    if (activeWorkPolicy !== 'cancel' && activeKinds.length > 0) {
      hold.release()
      return { status: 'refused_active_work', activeKinds }
    }
    return { status: 'admitted', admission: { hold, hadActiveWork: activeKinds.length > 0 } }
  }

  /** A step that runs out of time goes on in the background; a failure that comes later is still logged. */
  function runPhase(phase: QuiescePhase, budgetMs: number, work: () => Promise<void>): Promise<StepOutcome> {
    return new Promise((resolve) => {
      const working = work()
      // Set behind those of the work, so that a wait which gives up in time is heard before it.
      const timer = setTimeout(
        () => resolve({ ok: false, result: { status: 'timed_out', phase } }),
        Math.max(0, budgetMs),
      )
      // The timer alone must not keep the process alive.
      timer.unref()
      working
        .then(
          () => resolve({ ok: true }),
          (error: unknown) => {
            reportFailure(phase, error)
            resolve({ ok: false, result: { status: 'failed', phase, code: PHASE_ERROR_CODE[phase] } })
          },
        )
        .finally(() => clearTimeout(timer))
    })
  }

  // Workers are aborted and drained in any case; the assistant, the subagents, the streams and the
  // voice capture are touched only if admission found something active.
  async function silenceProducers(hadActiveWork: boolean): Promise<void> {
    if (hadActiveWork) {
      producers.cancelAssistantTasks()
      producers.cancelSubagents()
      producers.cancelGenerationStreams()
    }
    workers.abortInternal()
    producers.abortWorkers()
    await workers.drain(WORKER_DRAIN_MS)
    if (hadActiveWork) await producers.stopVoiceCapture()
  }

  async function run(input: PrepareForExitInput): Promise<PrepareForExitResult> {
    // Measured on the monotonic clock, so a change of the system time does not move the deadline.
    // A negative deadline counts as 0.
    const deadline = env.monotonic() + Math.max(0, input.deadlineMs)
    const timeLeft = () => Math.max(0, deadline - env.monotonic())
    const mustAbort = timeoutPolicyFor(input.reason) === 'abort'

    // A caller's own admission skips the check, and with it activeWorkPolicy: the decision has
    // been made already.
    let admission = input.admission
    if (!admission) {
      const verdict = admitTerminalAction(input)
      if (verdict.status === 'refused_active_work') return verdict
      if (verdict.status === 'failed') return { ...verdict, phase: 'admit' }
      admission = verdict.admission
    }
    const { hadActiveWork } = admission

    // Its failure is logged and swallowed here, so the cycles and sessions behind it are still
    // stopped.
    const sendLastChanges = () =>
      deps.sendLastChanges?.().catch((error: unknown) => reportFailure('stop_schedulers', error))
    const phases: {
      phase: QuiescePhase
      budgetMs: () => number
      work: (budgetMs: number) => Promise<void>
    }[] = [
      { phase: 'silence_producers', budgetMs: timeLeft, work: () => silenceProducers(hadActiveWork) },
      {
        phase: 'drain_executions',
        // Budgets are worked out when their phase begins. With 12000 ms in all and 10000 used up,
        // the tools get min(2000, 3000) = 2000 ms.
        budgetMs: () => Math.min(timeLeft(), budgets.toolDrainMs),
        work: async (budgetMs) => {
          await deps.drainToolExecutions(budgetMs)
        },
      },
      ...(hadActiveWork
        ? [{ phase: 'mark_interrupted' as const, budgetMs: timeLeft, work: () => deps.markInterrupted() }]
        : []),
      {
        phase: 'stop_schedulers',
        budgetMs: timeLeft,
        // A throw in here skips the rest of this phase; a quit then goes on with the next one.
        work: async () => {
          await sendLastChanges()
          deps.stopBackgroundCycles()
          await deps.drainWebResources?.()
          deps.disposeConsistencyScheduler()
          deps.disposeSessions()
        },
      },
      {
        phase: 'flush_recovery_spool',
        budgetMs: () => Math.min(timeLeft(), budgets.recoverySpoolMs),
        work: (budgetMs) => deps.flushChapterRecoverySpool(budgetMs),
      },
    ]
    for (const { phase, budgetMs, work } of phases) {
      const budget = budgetMs()
      // The async wrapper turns a synchronous throw into a rejection that runPhase can report.
      // Without it the throw would reject the whole run, and a quit would not get as far as
      // closing the database.
      const outcome = await runPhase(phase, budget, async () => work(budget))
      if (!outcome.ok && mustAbort) return outcome.result
    }

    // The one wait that the deadline does not shorten: what has been queued is the author's.
    let closed: CloseOutcome = 'drained'
    // With 2000 ms left and a budget of 10000, the close may take 10000; with 12000 left the phase
    // waits up to 12000, though closeDatabase is still told 10000.
    const outcome = await runPhase(
      'close_database',
      Math.max(timeLeft(), budgets.databaseCloseMs),
      async () => {
        closed = await deps.closeDatabase(budgets.databaseCloseMs)
      },
    )
    if (mustAbort && !outcome.ok) return outcome.result
    // A close that gives up by itself resolves with 'timed_out', so its phase counts as done and
    // needs this second look. The cast is there because TypeScript does not see the assignment
    // inside the callback and takes `closed` for 'drained'.
    if (mustAbort && (closed as CloseOutcome) === 'timed_out')
      return { status: 'timed_out', phase: 'close_database' }
    // Once admitted, a quit ends here whatever its phases reported.
    return { status: 'closed' }
  }

  function prepareForExit(input: PrepareForExitInput): Promise<PrepareForExitResult> {
    // A caller with its own admission does not join: it starts a run of its own, which later
    // callers then share.
    if (inFlight && !input.admission) return inFlight
    const current = run(input)
    inFlight = current
    // The comparison keeps an older run from wiping out a newer one that has taken its place.
    const forget = () => {
      if (inFlight === current) inFlight = undefined
    }
    // Only a refusal or a rejected run is forgotten, so the action can be tried again; every other
    // result stays for later callers.
    current.then((result) => {
      if (result.status === 'refused_active_work') forget()
    }, forget)
    return current
  }

  return { admitTerminalAction, prepareForExit }
}
