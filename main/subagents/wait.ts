/*
 * Lets a run wait for news from its helpers. A loop takes a snapshot of them, and either reports
 * it or sleeps until the next change and looks again. What counts as new is worked out from the
 * caller's cursor, the sequence of the question or outcome, and whether the outcome has been
 * acknowledged. The report marks new deliveries as reported to the run and adds a shorter view for
 * the model.
 */
import type { SubagentStatus } from '../../shared/subagents/index.ts'
import { DocumentError, enqueueToolObservation } from '../assistant/calls/index.ts'
import type { ToolScope } from '../assistant/index.ts'
import type { Connection } from '../runtime/index.ts'
import { nextChange } from './changes.ts'
import { findPendingQuestion, type Mail } from './mailbox.ts'
import { handleOf, noteReported } from './news.ts'
import { findSubagent, isAtWork, type Subagent } from './store.ts'

interface Entry {
  helper: Subagent
  status: SubagentStatus
  question: Mail | undefined
  /** Of the question, or of the outcome. */
  cursor: number | undefined
  alreadyObserved: boolean
}

interface Observation {
  waitMs: number
  afterCursor: number
  signal: AbortSignal
  runId: string
}

/** The model can read some of a helper's results; the last ones tell most. */
const SHOWN_SOURCES = 20

/** Answers once a helper has something new to say, or when the time is over. The helpers go on in any case. */
export async function waitForSubagents(
  scope: ToolScope,
  ids: readonly string[],
  { waitMs, afterCursor, signal, runId }: Observation,
) {
  // A monotonic clock, so setting the system time neither shortens nor stretches the wait.
  const end = performance.now() + waitMs
  for (;;) {
    // The Set makes a helper that is named twice appear once, and a single read shows all of them
    // at the same moment.
    const entries = scope.database.read((db) =>
      [...new Set(ids)].map((id) => look(db, scope.sessionId, id, afterCursor)),
    )
    const hasNews = entries.some(({ status, alreadyObserved }) => status !== 'running' && !alreadyObserved)
    const left = end - performance.now()
    // The middle condition ends the wait when everything has been seen and nobody is running,
    // where there is nothing left to wait for. With waitMs 0 the last one holds after the first
    // look.
    if (hasNews || entries.every(({ status }) => status !== 'running') || left <= 0)
      return report(scope, entries, { afterCursor, runId })
    // The change may concern some other helper, hence the fresh look. `left` is worked out anew
    // each round, so many changes don't prolong the wait.
    await nextChange(left, signal)
  }
}

function look(connection: Connection, sessionId: string, id: string, afterCursor: number): Entry {
  const helper = findSubagent(connection, id)
  if (helper?.parentSessionId !== sessionId)
    throw new DocumentError('UNKNOWN_HANDLE', 'This conversation has sent out no such helper.')
  // A question left open by a helper that has ended no longer counts; its outcome does.
  const question = isAtWork(helper) ? findPendingQuestion(connection, id) : undefined
  const outcome = connection
    .prepare(
      `SELECT sequence, transport_ack_run_id IS NOT NULL AS isRead FROM ai_assistant_subagent_events
       WHERE child_run_id = ? AND kind = 'terminal' ORDER BY sequence DESC`,
    )
    .get(helper.childRunId) as { sequence: number; isRead: number } | undefined
  // With afterCursor 40, an outcome at sequence 35 is still news while it is unacknowledged, but a
  // question at 35 is not.
  const cursor = question?.sequence ?? outcome?.sequence
  // The cursor can come from waiting for others, which have ended later.
  const isUnread = !question && outcome?.isRead === 0
  return {
    helper,
    status: question ? 'waiting_parent' : helper.status,
    question,
    cursor,
    alreadyObserved: cursor !== undefined && cursor <= afterCursor && !isUnread,
  }
}

const report = (
  scope: ToolScope,
  entries: readonly Entry[],
  { afterCursor, runId }: Pick<Observation, 'afterCursor' | 'runId'>,
) =>
  enqueueToolObservation(scope, (connection) => {
    // Never falls behind what the caller had: afterCursor 40 with entries at 35 and 38 stays 40.
    const cursor = Math.max(afterCursor, ...entries.map((entry) => entry.cursor ?? 0))
    const results = entries.map(({ helper, status, question, alreadyObserved }) => {
      const isNew = !alreadyObserved
      const { id, label, activation, delivery, errorMessage } = helper
      // Only what is handed over in this answer is noted; a delivery seen before is left out of
      // the results too.
      if (delivery && isNew) noteReported(connection, helper, runId)
      return {
        id,
        activation,
        ...(label && { label }),
        status,
        ...(alreadyObserved && { alreadyObserved }),
        ...(question && isNew && { question: question.content }),
        ...(errorMessage && { error: errorMessage }),
        ...(delivery && isNew && { delivery }),
      }
    })
    // Results and entries share their order, so the index finds the helper whose handle replaces
    // the stored id. Writes shrink to their tool names.
    const shown = results.map(({ delivery, ...result }, index) => {
      const { committedWrites = [], sourceRefs = [], ...said } = delivery ?? {}
      return {
        ...result,
        id: handleOf(connection, scope.sessionId, entries[index]!.helper),
        ...(delivery && {
          delivery: {
            ...said,
            committedWrites: committedWrites.map(({ toolName }) => toolName),
            sourceRefs: sourceRefs.slice(-SHOWN_SOURCES),
          },
        }),
      }
    })
    return { cursor, results, modelView: { cursor, results: shown } }
  })
