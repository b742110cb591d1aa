/*
 * Ends runs in the database. closeRunRows settles what is open, appends the last event through the
 * append function it is given, then changes the run, its calls and its message. It opens no
 * transaction itself, so its caller has to, as interruptNonTerminalRuns does for each run that is
 * left over. Publishing is also left to the caller.
 */
import { isTerminalRunStatus } from '../../../shared/assistant/index.ts'
import type { AssistantRunEvent, TerminalRunStatus } from '../../../shared/assistant/index.ts'
import { type Connection, logErrorMetadata, runInTransaction } from '../../runtime/index.ts'
import { loseGenerationAttempts } from './generation-attempts.ts'
import { type AppendRunEvent, appendTo, type NewRunEvent, publishRunEvents } from './journal.ts'
import { closeForRun } from './messages.ts'
import { findNovelSetUpBy } from './pitch/index.ts'
import { recordPorts } from './ports.ts'
import { findRun, transitionRunRow } from './runs/runs.ts'
import { forgetSessionModel } from './sessions/sessions.ts'
import { endBrokenCalls, tellSavedResults } from './tool-calls/tool-calls.ts'
import {
  classifyExecutionOutcome,
  listOpenToolInstances,
  settleToolInstance,
  type SettledLifecycle,
} from './tool-calls/tool-instances.ts'

type InterruptionReason = 'startup_reconciliation' | 'forced_quit'

/**
 * How a run ended, with only the details that fit that end. The kind doubles as the event type and
 * as the new status of the run.
 */
export type RunEnd =
  | { terminalKind: 'completed'; finalText?: string }
  | { terminalKind: 'cancelled' }
  | { terminalKind: 'interrupted'; reasonCode?: InterruptionReason }
  | { terminalKind: 'error'; errorMessage?: string; errorCode?: string; isQuote?: boolean }

/**
 * Also stands in when the given message is empty or may not be stored.
 */
const DEFAULT_ERROR_MESSAGE = 'The assistant could not finish this turn.'

/**
 * The one way in which a run ends: its last event, its status, its open calls and its message change together. The first
 * end counts; for a run that has ended or is gone the answer is null.
 */
export function closeRunRows(
  connection: Connection,
  runId: string,
  end: RunEnd,
  append: AppendRunEvent,
): AssistantRunEvent | null {
  const run = findRun(connection, runId)
  if (!run || isTerminalRunStatus(run.status)) return null
  const kept = (kind: 'said' | 'failure', text: string) =>
    recordPorts.whatMayBeStored(connection, { runId, kind, phase: 'final' }, text)
  // Undefined means that the run brought no final text; an empty string means that it had one
  // which may not be stored.
  const finalText =
    end.terminalKind === 'completed' && end.finalText ? (kept('said', end.finalText) ?? '') : undefined
  const errorMessage =
    end.terminalKind === 'error'
      ? (end.errorMessage && kept('failure', end.errorMessage)) || DEFAULT_ERROR_MESSAGE
      : undefined
  // Both get the same append function before the terminal event is appended, so whatever they add
  // stands ahead of it and the run's end stays its last event.
  endBrokenCalls(connection, append, runId)
  tellSavedResults(connection, append, runId)
  const handoffProjectId = end.terminalKind === 'completed' ? findNovelSetUpBy(connection, runId) : null
  const event = append({
    ...terminalEvent(runId, end, { finalText, errorMessage }),
    // Only whoever watches now is taken to the novel.
    ...(handoffProjectId && { announced: { handoffProjectId } }),
  })
  transitionRunRow(connection, {
    runId,
    to: end.terminalKind,
    errorMessage,
    errorCode: end.terminalKind === 'error' ? end.errorCode : undefined,
  })
  if (end.terminalKind === 'error' && end.errorCode === 'model_unavailable')
    forgetSessionModel(connection, run)
  // Comes after the two steps above, so it meets only the calls that they have left open.
  closeOpenToolInstances(connection, runId, end.terminalKind)
  closeForRun(connection, runId, { status: end.terminalKind, finalText })
  return event
}

/** Calls that end with their run. A tool that is still at work adds what came of it later. */
function closeOpenToolInstances(
  connection: Connection,
  runId: string,
  terminalKind: TerminalRunStatus,
): void {
  // A call can't count as completed just because its run did: left open, it has no result, so it
  // becomes cancelled. The other three kinds pass over unchanged.
  const lifecycle: SettledLifecycle = terminalKind === 'completed' ? 'cancelled' : terminalKind
  for (const instance of listOpenToolInstances(connection, runId)) {
    // Only a running call may have had effects, so its outcome has to be classified. One that
    // still waited for approval when the run was cancelled ends as cancelled with the outcome
    // not_started.
    const wasEntered = instance.lifecycleStatus === 'running'
    const outcome = wasEntered ? classifyExecutionOutcome(connection, instance, 'interrupted') : 'not_started'
    settleToolInstance(connection, instance.id, { lifecycle, outcome })
  }
}

interface ClosingWords {
  finalText?: string
  errorMessage?: string
}

function terminalEvent(
  runId: string,
  end: RunEnd,
  { finalText = '', errorMessage = DEFAULT_ERROR_MESSAGE }: ClosingWords,
): NewRunEvent {
  // The satisfies clause makes a new terminal status fail to compile until it has a payload here.
  const payloads = {
    completed: () => ({ finalText }),
    cancelled: () => ({}),
    interrupted: () => ('reasonCode' in end ? { reasonCode: end.reasonCode } : {}),
    error: () => ({
      message: errorMessage,
      ...(end.terminalKind === 'error' && { code: end.errorCode, isQuote: end.isQuote }),
    }),
  } satisfies Record<TerminalRunStatus, () => object>
  return { runId, eventType: end.terminalKind, payload: payloads[end.terminalKind]() } as NewRunEvent
}

/**
 * Ends every run that is running or waits, each in a transaction of its own: one that can't be ended must not keep the
 * others open.
 */
export function interruptNonTerminalRuns(connection: Connection, reasonCode: string): string[] {
  loseGenerationAttempts(connection)
  const runIds = connection
    .prepare("SELECT id FROM ai_assistant_runs WHERE status IN ('running', 'waiting_user')")
    .pluck()
    .all() as string[]
  // The filter does the work as it goes: the answer holds the ids of runs that were ended here,
  // without those that had ended already or failed.
  return runIds.filter((runId) => {
    const end = { terminalKind: 'interrupted' as const, reasonCode: reasonCode as InterruptionReason }
    const events: AssistantRunEvent[] = []
    // Events are gathered first and published once the transaction has returned, so nobody hears
    // of an end that was rolled back.
    const append = appendTo(events, connection)
    try {
      const ended = runInTransaction(connection, () => closeRunRows(connection, runId, end, append))
      publishRunEvents(events)
      return ended !== null
    } catch (error) {
      logErrorMetadata('[assistant] A run could not be marked as interrupted', error, { ids: { runId } })
      return false
    }
  })
}
