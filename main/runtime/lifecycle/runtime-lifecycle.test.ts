/*
 * Runs the shutdown with a real gate, worker supervisor and account boundary, while the other
 * steps are fakes that write their names into a list. The tests compare that list and the result:
 * the order of the phases, which of them are left out when nothing is active, what a refusal
 * leaves untouched, and how a failing or hanging step is treated for a quit and for an account
 * switch. The last test checks the registry of background cycles by itself.
 */
import { expect, test, vi } from 'vitest'
import { AccountRuntimeBoundary } from '../account/account-runtime.ts'
import { RuntimeAdmissionGate } from '../admission/admission-gate.ts'
import { ProcessWorkerSupervisor } from '../admission/worker-supervisor.ts'
import type { CloseOutcome } from '../database/local-database.ts'
import { createApplicationRuntimeLifecycle, type RuntimeLifecycleDeps } from './runtime-lifecycle.ts'
import { RuntimeShutdownRegistry } from './shutdown-registry.ts'

const never = () => new Promise<never>(() => {})

/** A runtime whose every step writes down that it ran. */
function runtime(changes: Partial<RuntimeLifecycleDeps> = {}, activeRuns = 0) {
  // Only the steps that tests compare are written down; the other fakes do nothing. A changed
  // dependency replaces the noting one, so its step is missing from the list.
  const steps: string[] = []
  const note = (step: string) => () => void steps.push(step)
  const noteAsync = (step: string) => async () => void steps.push(step)
  const gate = new RuntimeAdmissionGate(new AccountRuntimeBoundary())
  const deps: RuntimeLifecycleDeps = {
    gate,
    workers: new ProcessWorkerSupervisor({ gate }),
    probes: {
      countActiveAssistantRuns: () => activeRuns,
      countWaitingForAuthorRuns: () => 0,
      countActiveGenerationStreams: () => 0,
      isVoiceCapturing: () => false,
    },
    producers: {
      cancelAssistantTasks: note('cancel tasks'),
      cancelSubagents: () => {},
      cancelGenerationStreams: () => {},
      stopVoiceCapture: () => {},
      abortWorkers: () => {},
    },
    drainToolExecutions: noteAsync('drain tools'),
    markInterrupted: noteAsync('mark interrupted'),
    stopBackgroundCycles: note('stop cycles'),
    disposeConsistencyScheduler: () => {},
    disposeSessions: note('dispose sessions'),
    flushChapterRecoverySpool: noteAsync('flush spool'),
    closeDatabase: async () => {
      steps.push('close database')
      return 'drained'
    },
    logPhaseFailure: (phase) => steps.push(`failed: ${phase}`),
    ...changes,
  }
  return { steps, gate, lifecycle: createApplicationRuntimeLifecycle(deps) }
}

const quit = { reason: 'quit', activeWorkPolicy: 'cancel', deadlineMs: 1000 } as const
const switchAccount = { ...quit, reason: 'account-switch' } as const

test('a runtime goes down in order, once, and nobody is let in afterwards', async () => {
  const idle = runtime()
  // The second call comes while the first is under way and gets its promise, so its own reason is
  // ignored and each step is listed once.
  expect(
    await Promise.all([idle.lifecycle.prepareForExit(quit), idle.lifecycle.prepareForExit(switchAccount)]),
  ).toEqual([{ status: 'closed' }, { status: 'closed' }])
  const quiet = ['drain tools', 'stop cycles', 'dispose sessions', 'flush spool', 'close database']
  expect(idle.steps).toEqual(quiet)
  // The exclusive hold is kept after the shutdown, so the gate turns new work away.
  expect(idle.gate.enter('export')).toBeNull()

  const busy = runtime({}, 1)
  await busy.lifecycle.prepareForExit(quit)
  // An active run adds two steps: cancelling at the start, and marking as interrupted between the
  // tool drain and the stop of the cycles.
  expect(busy.steps).toEqual(['cancel tasks', 'drain tools', 'mark interrupted', ...quiet.slice(1)])
})

test('active work refuses the action before anything is stopped, and the next call starts afresh', async () => {
  const { steps, gate, lifecycle } = runtime()
  // The lease counts as active work of the kind "export". The refusal gives the exclusive hold
  // back, so intake is open again, and it is not remembered: after the release the same call shuts
  // down.
  const lease = gate.enter('export')
  const refuse = { reason: 'update', activeWorkPolicy: 'refuse', deadlineMs: 1000 } as const
  expect(await lifecycle.prepareForExit(refuse)).toEqual({
    status: 'refused_active_work',
    activeKinds: ['export'],
  })
  expect([steps, gate.isIntakeClosed()]).toEqual([[], false])
  lease?.release()
  expect(await lifecycle.prepareForExit(refuse)).toEqual({ status: 'closed' })
})

test('a snapshot that fails, or another action under way, stops nothing', async () => {
  const probes = {
    countActiveAssistantRuns: () => {
      throw new Error('no database')
    },
    countWaitingForAuthorRuns: () => 0,
    countActiveGenerationStreams: () => 0,
    isVoiceCapturing: () => false,
  }
  const broken = runtime({ probes })
  expect(await broken.lifecycle.prepareForExit(quit)).toMatchObject({ status: 'failed', phase: 'admit' })
  // The failure is logged, but no phase ran and the hold was given back.
  expect([broken.steps, broken.gate.isIntakeClosed()]).toEqual([['failed: admit'], false])

  const taken = runtime()
  // The hold is taken and kept here, so the lifecycle cannot get one of its own.
  taken.gate.tryAcquireExclusive()
  expect(await taken.lifecycle.prepareForExit(quit)).toMatchObject({ code: 'ADMISSION_UNAVAILABLE' })
})

// Each row names the misbehaviour, the dependency that shows it, and the result an account switch
// must report. The hanging step gets a budget of 5 ms, so the test need not wait for the default
// of 3000.
test.each<[string, Partial<RuntimeLifecycleDeps>, object]>([
  [
    'fails',
    { flushChapterRecoverySpool: async () => Promise.reject(new Error('left')) },
    { status: 'failed', phase: 'flush_recovery_spool' },
  ],
  [
    'throws',
    {
      stopBackgroundCycles: () => {
        throw new Error('stuck')
      },
    },
    { status: 'failed', phase: 'stop_schedulers' },
  ],
  [
    'hangs',
    { flushChapterRecoverySpool: never, budgets: { recoverySpoolMs: 5 } },
    { status: 'timed_out', phase: 'flush_recovery_spool' },
  ],
  [
    'cannot close the database',
    { closeDatabase: async (): Promise<CloseOutcome> => 'timed_out' },
    { status: 'timed_out', phase: 'close_database' },
  ],
])('a step that %s ends an account switch, but never a quit', async (_how, changes, result) => {
  // Each reason needs a runtime of its own, because a lifecycle remembers a failed result and
  // would give it to the second call.
  expect(await runtime(changes).lifecycle.prepareForExit(switchAccount)).toMatchObject(result)
  expect(await runtime(changes).lifecycle.prepareForExit(quit)).toEqual({ status: 'closed' })
})

test('a tool that goes on after its run has ended holds up no account switch', async () => {
  // The fake drain takes exactly the 5 ms it is given. Its timer is set before the one of the
  // phase, so it ends first and the phase counts as done, not as timed out.
  const { lifecycle } = runtime({
    drainToolExecutions: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
    budgets: { toolDrainMs: 5 },
  })
  expect(await lifecycle.prepareForExit(switchAccount)).toEqual({ status: 'closed' })
})

// With a deadline of 0 the close still gets the larger of 0 and 500 ms, enough for the 20 ms it
// takes. The phases before it have a budget of 0 and pass because their work settles before a
// timer can fire.
test('the database keeps its own time even when none is left', async () => {
  const closeDatabase = vi.fn(async (): Promise<CloseOutcome> => {
    await new Promise((resolve) => setTimeout(resolve, 20))
    return 'drained'
  })
  const { lifecycle } = runtime({ closeDatabase, budgets: { databaseCloseMs: 500 } })
  expect(await lifecycle.prepareForExit({ ...switchAccount, deadlineMs: 0 })).toEqual({ status: 'closed' })
  expect(closeDatabase).toHaveBeenCalledWith(500)
})

test('every cycle is stopped once, whatever the one before it does', () => {
  const registry = new RuntimeShutdownRegistry()
  const stop = vi.fn()
  registry.registerCycle('first', () => {
    throw new Error('stuck')
  })
  registry.registerCycle('second', stop)
  registry.stopCycles()
  registry.stopCycles()
  expect(stop).toHaveBeenCalledOnce()
})
