/*
 * Keeps one runtime for each conversation in a map and passes the public calls on to it. runtimeOf
 * makes a runtime on first use, so even getSnapshot can create one. Run summaries are read by
 * hydrate, which also runs on every change message; they update the runtimes that exist and start
 * following unfinished runs that have none. Making a runtime is also the moment when idle ones
 * beyond the limit are disposed.
 */
import { type AssistantRunSummary, isTerminalRunStatus } from '../../../shared/assistant/index.ts'
import type { quillVane } from '../../shell/index.ts'
import { noteBook } from '../unsent-storage.ts'
import type { NewsListener } from './follow-run.ts'
import { createSessionRuntime, type RuntimeApi, type SessionRuntime } from './session-runtime.ts'
import type { AgentRunSnapshot } from './snapshot.ts'
import { createAuthoredRunStarter, type NewTurn, type StartApi } from './start-run.ts'

export type RegistryApi = RuntimeApi &
  StartApi &
  Pick<
    typeof quillVane,
    | 'listAiAssistantRunSummaries'
    | 'onAiAssistantRunSummariesChanged'
    | 'continueAiAssistantRun'
    | 'markAiAssistantSessionSeen'
  >

/** Conversations that stay in memory; those that somebody watches or that live are never among the forgotten. */
const MAX_RETAINED_RUNTIMES = 12

/** What this page knows of the assistant's conversations. It outlives the pane, so an answer goes on unseen. */
export interface AgentRunRegistry {
  subscribe: (sessionId: string, listener: () => void) => () => void
  /** A new object only when something in it has changed. */
  getSnapshot: (sessionId: string) => AgentRunSnapshot
  /** Reads the conversation, unless it is there. */
  ensureSession: (sessionId: string) => Promise<void>
  refresh: (sessionId: string) => Promise<void>
  loadOlder: (sessionId: string) => Promise<void>
  /** For a conversation that is stored with its first message. */
  beginDraft: (sessionId: string) => void
  /** Reads how all runs stand, and follows those that live. */
  hydrate: () => Promise<void>
  /** Settles when the message is stored. */
  start: (turn: NewTurn) => Promise<void>
  stop: (sessionId: string) => Promise<void>
  /** Goes on with a run that was interrupted. */
  continueRun: (sessionId: string, sourceRunId: string) => Promise<void>
  markSeen: (sessionId: string, runId: string) => Promise<void>
}

export function createAgentRunRegistry(api: RegistryApi, onNews: NewsListener = () => {}): AgentRunRegistry {
  const runtimes = new Map<string, SessionRuntime>()
  let summaries: readonly AssistantRunSummary[] = []
  let hydrating: Promise<void> | undefined
  // Set by hydrate, also while a read is under way, to make readSummaries go round once more.
  let isOutdated = false

  function runtimeOf(sessionId: string): SessionRuntime {
    const known = runtimes.get(sessionId)
    if (known) return known
    const runtime = createSessionRuntime(api, sessionId, onNews)
    runtimes.set(sessionId, runtime)
    // A summary that was read before this runtime existed is applied now; otherwise it would have
    // to wait for the next hydrate.
    const summary = summaries.find((one) => one.sessionId === sessionId)
    if (summary) runtime.applySummary(summary)
    forgetIdle()
    return runtime
  }

  // The limit is soft, as only runtimes without listeners and without a live run can go. Of 14
  // with 5 idle, the 2 touched longest ago are dropped; with 1 idle, that one goes and 13 stay.
  function forgetIdle(): void {
    const idle = [...runtimes]
      .filter(([, { listeners, snapshot }]) => listeners.size === 0 && !snapshot.isLoading)
      .sort(([, one], [, other]) => one.touchedAt - other.touchedAt)
    // Below the limit the difference is negative, and slice(0, -2) would drop all idle ones but
    // the last two; hence the floor of 0.
    for (const [sessionId, runtime] of idle.slice(0, Math.max(0, runtimes.size - MAX_RETAINED_RUNTIMES))) {
      runtime.dispose()
      runtimes.delete(sessionId)
    }
  }

  async function readSummaries(): Promise<void> {
    do {
      // Cleared before the request, not after it: a change that comes during the wait sets it
      // again, and the list just read is then replaced by a newer one before anything is applied.
      isOutdated = false
      summaries = await api.listAiAssistantRunSummaries()
    } while (isOutdated)
    for (const summary of summaries) {
      if (summary.readsBook) noteBook(summary.sessionId)
      const runtime = runtimes.get(summary.sessionId)
      // A finished run gets no runtime here; one is made when somebody asks for that conversation.
      if (runtime) runtime.applySummary(summary)
      else if (!isTerminalRunStatus(summary.status)) runtimeOf(summary.sessionId).follow(summary.runId)
    }
  }

  const hydrate = () => {
    isOutdated = true
    // Calls that overlap share one promise, which settles after the repeated read. It is cleared
    // on failure too, so a later call can start afresh.
    return (hydrating ??= readSummaries().finally(() => {
      hydrating = undefined
    }))
  }
  api.onAiAssistantRunSummariesChanged(() => void hydrate().catch(() => {}))

  const starter = createAuthoredRunStarter(api, runtimeOf)
  return {
    subscribe(sessionId, listener) {
      // Removing the last listener disposes nothing by itself; the runtime only becomes a
      // candidate for the next forgetIdle.
      const { listeners } = runtimeOf(sessionId)
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    getSnapshot: (sessionId) => runtimeOf(sessionId).snapshot,
    ensureSession: (sessionId) => runtimeOf(sessionId).load(),
    refresh: (sessionId) => runtimeOf(sessionId).refresh(),
    loadOlder: (sessionId) => runtimeOf(sessionId).loadOlder(),
    beginDraft: (sessionId) => runtimeOf(sessionId).beginDraft(),
    hydrate,
    start: starter.start,
    async stop(sessionId) {
      // When the starter has cancelled a start that was still pending, no stop request is sent.
      if (starter.cancelPending(sessionId)) return
      const { runId, isLoading } = runtimeOf(sessionId).snapshot
      if (!runId || !isLoading) return
      const { stopped } = await api.stopAiAssistantRun({ sessionId, runId })
      // Uses the run id from before the request, since the snapshot may show another run by the
      // time the answer comes.
      if (stopped) runtimeOf(sessionId).showStopped(runId)
    },
    async continueRun(sessionId, sourceRunId) {
      const { runId } = await api.continueAiAssistantRun({ sessionId, sourceRunId })
      // The continuation is a run with an id of its own, so that one is followed, not the source.
      // If the request fails, nothing is followed and the caller gets the error.
      runtimeOf(sessionId).followOwn(runId)
    },
    async markSeen(sessionId, runId) {
      await api.markAiAssistantSessionSeen({ sessionId, runId })
    },
  }
}
