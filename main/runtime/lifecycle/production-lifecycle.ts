/*
 * Fits the generic shutdown to one account: the gate, the worker supervisor and the shutdown
 * registry are shared by the process, while the database and the slots belong to the account being
 * mounted. The functions handed over look at these when the shutdown calls them, so the counts are
 * those of that moment. The newest lifecycle is kept in a module variable, and
 * activeRuntimeLifecycle() hands it out.
 */
import { runtimeAdmissionGate } from '../admission/admission-gate.ts'
import { workerSupervisor } from '../admission/worker-supervisor.ts'
import type { LocalDatabase } from '../database/local-database.ts'
import { systemEnv } from '../env.ts'
import { logErrorMetadata, warnMetadata } from '../log/log.ts'
import type { Slots } from '../slots.ts'
import { DATABASE_CLOSE_DEADLINE_MS, EXECUTION_DRAIN_TIMEOUT_MS } from './limits.ts'
import { createApplicationRuntimeLifecycle, type RuntimeLifecycle } from './runtime-lifecycle.ts'
import { runtimeShutdownRegistry } from './shutdown-registry.ts'

let active: RuntimeLifecycle | undefined

/** The lifecycle of the account runtime mounted last; none before the first. */
export function activeRuntimeLifecycle(): RuntimeLifecycle | undefined {
  return active
}

/** Binds the ordered shutdown to the real database, workers and subjects of one mounted account. */
export function createProductionRuntimeLifecycle(
  slots: Slots,
  { database, onDatabaseClosed }: { database: LocalDatabase; onDatabaseClosed: () => void },
): RuntimeLifecycle {
  active = createApplicationRuntimeLifecycle({
    gate: runtimeAdmissionGate,
    workers: workerSupervisor,
    probes: {
      // Two sources are added up: 1 assistant task and 2 active runs count as 3.
      countActiveAssistantRuns: () =>
        slots.countActiveAiAssistantTasks() + slots.countActiveRuns(database).active,
      countWaitingForAuthorRuns: () => slots.countActiveRuns(database).waitingUser,
      countActiveGenerationStreams: slots.countActiveGenerationStreams,
      countActiveConsistencyReviews: () => slots.countPendingReviews(database),
      isVoiceCapturing: slots.isVoiceCapturing,
    },
    producers: {
      cancelAssistantTasks: slots.cancelAssistantTasks,
      cancelSubagents: slots.cancelSubagents,
      cancelGenerationStreams: slots.cancelGenerationStreams,
      stopVoiceCapture: slots.stopVoiceCapture,
      abortWorkers: () => void workerSupervisor.abortAll(),
    },
    // The smaller limit wins: a budget of 3000 ms passes unchanged, one of 15000 ms is cut to
    // 10000.
    drainToolExecutions: (timeoutMs) =>
      slots.drainToolExecutions(Math.min(timeoutMs, EXECUTION_DRAIN_TIMEOUT_MS)),
    // The runs are aborted and flushed first; what is still not terminal is then marked in one
    // queued write, with the same time for all three calls. This needs the database open, so it
    // has to come before closeDatabase.
    markInterrupted: async () => {
      await slots.abortAndFlushAllRuns()
      await database.enqueueWrite((connection) => {
        const now = systemEnv.now()
        slots.interruptNonTerminalRuns(connection, 'forced_quit', now)
        slots.interruptNonTerminalSubagents(connection, now)
        slots.recoverDeconstructionTasks(connection, now)
      })
    },
    sendLastChanges: () => slots.sendLastChanges(database),
    stopBackgroundCycles: () => runtimeShutdownRegistry.stopCycles(),
    drainWebResources: slots.closePublicWebReader,
    disposeConsistencyScheduler: slots.disposeConsistencyReviewScheduler,
    disposeSessions: () => runtimeShutdownRegistry.disposeSessions(),
    flushChapterRecoverySpool: slots.flushChapterRecoverySpool,
    // After a timeout the function returns early: the chapter document services stay and
    // onDatabaseClosed is not called, since the database may still be writing. Both happen only
    // after a close that ended in time.
    closeDatabase: async (deadlineMs) => {
      const outcome = await database.closeGracefully(deadlineMs)
      if (outcome === 'timed_out') {
        warnMetadata('[local-data] Graceful close timed out; pending writes may not have flushed')
        return outcome
      }
      slots.disposeChapterDocumentServices()
      onDatabaseClosed()
      return outcome
    },
    logPhaseFailure: (phase, error) =>
      logErrorMetadata('[runtime-lifecycle] quiesce phase failed', error, { ids: { phase } }),
    budgets: { databaseCloseMs: DATABASE_CLOSE_DEADLINE_MS },
  })
  return active
}
