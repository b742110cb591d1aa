import { type Connection, statement } from '../../runtime/index.ts'

/**
 * What the record of conversations knows of helpers: whose they are, and how long they wait. What they are told and what they
 * report is the matter of `main/subagents`, which writes these tables.
 */
const AT_WORK = "IN ('running', 'waiting_parent')"
const IS_OPEN_QUESTION = "e.kind = 'question' AND e.handled_run_id IS NULL AND e.closed_reason IS NULL"

/** SQL that is true for the conversation of a helper. */
export const isOfHelper = (sessionId: string): string =>
  `${sessionId} IN (SELECT child_session_id FROM ai_assistant_subagents)`

/** SQL that is true for a conversation that has a helper at work, and for that of such a helper. */
export const hasHelperAtWork = (sessionId: string): string =>
  `EXISTS (SELECT 1 FROM ai_assistant_subagents a
     WHERE a.status ${AT_WORK} AND ${sessionId} IN (a.parent_session_id, a.child_session_id))`

/** SQL that is true for the conversation of a helper whose question nobody can answer before the author writes again. */
export const waitsForAuthor = (sessionId: string): string =>
  `EXISTS (SELECT 1 FROM ai_assistant_subagents a
     JOIN ai_assistant_subagent_events e ON e.subagent_id = a.id AND ${IS_OPEN_QUESTION}
     WHERE a.child_session_id = ${sessionId} AND a.parent_session_id NOT IN (
       SELECT session_id FROM ai_assistant_runs WHERE status IN ('running', 'waiting_user')))`

/** SQL that is true for a run that has sent out this helper. */
export const hasSentOut = (runId: string, helperId: string): string =>
  `EXISTS (SELECT 1 FROM ai_assistant_subagents a WHERE a.parent_run_id = ${runId} AND a.id = ${helperId})`

/** SQL for what the helpers of a conversation do: "asking" if one of them waits for an answer, "working", or null. */
export const stateOfHelpers = (sessionId: string): string =>
  `(SELECT iif(max(e.event_id IS NOT NULL), 'asking', 'working') FROM ai_assistant_subagents a
     LEFT JOIN ai_assistant_subagent_events e ON e.subagent_id = a.id AND ${IS_OPEN_QUESTION}
     WHERE a.parent_session_id = ${sessionId} AND a.status ${AT_WORK} HAVING count(*) > 0)`

interface Delegation {
  subagentId: string
  /** Whose limits the helper shares. */
  rootRunId: string
  /** Which has sent it out, or back to its task last. */
  senderRunId: string
}

/** The task that a run serves; undefined for one of the author's. */
export const findDelegation = (connection: Connection, runId: string): Delegation | undefined =>
  statement(
    connection,
    `SELECT n.subagent_id AS subagentId, n.parent_run_id AS rootRunId,
       coalesce(a.active_parent_run_id, n.parent_run_id) AS senderRunId
     FROM ai_assistant_subagent_activations n LEFT JOIN ai_assistant_subagents a ON a.id = n.subagent_id
     WHERE n.child_run_id = ?`,
  ).get(runId) as Delegation | undefined

/** The runs of all helpers that a run has sent out. */
export const listHelperRuns = (
  connection: Connection,
  rootRunId: string,
): { runId: string; subagentId: string }[] =>
  statement(
    connection,
    `SELECT child_run_id AS runId, subagent_id AS subagentId FROM ai_assistant_subagent_activations
     WHERE parent_run_id = ? ORDER BY activation, child_run_id`,
  ).all(rootRunId) as { runId: string; subagentId: string }[]

interface Wait {
  /** Who was asked. */
  sessionId: string
  asked: number
  answered: number
}

/** When these runs of a helper have waited for answers, as far as it was after `since`. */
export const listWaits = (
  connection: Connection,
  childRunIds: readonly string[],
  { since, now }: { since: number; now: number },
): Wait[] =>
  statement(
    connection,
    `SELECT q.parent_session_id AS sessionId, max(q.created_at, @since) AS asked,
       coalesce(a.created_at, @now) AS answered
     FROM ai_assistant_subagent_events q LEFT JOIN ai_assistant_subagent_events a ON a.reply_to = q.event_id
     WHERE q.kind = 'question' AND q.closed_reason IS NULL AND coalesce(a.created_at, @now) > @since
       AND q.child_run_id IN (SELECT value FROM json_each(@runs))`,
  ).all({ since, now, runs: JSON.stringify(childRunIds) }) as Wait[]

/** Runs of a conversation, from one of its turns on. */
interface LaterRuns {
  sessionId: string
  turnSequence: number
}

const LATER_RUNS =
  '(SELECT id FROM ai_assistant_runs WHERE session_id = @sessionId AND turn_sequence >= @turnSequence)'

/** The conversations of helpers that these runs have sent out ("parent_run_id"), or that are at their service now. */
export const listHelperSessions = (
  connection: Connection,
  { sessionId, turnSequence }: LaterRuns,
  tie: 'parent_run_id' | 'active_parent_run_id',
): string[] =>
  statement(connection, `SELECT child_session_id FROM ai_assistant_subagents WHERE ${tie} IN ${LATER_RUNS}`)
    .pluck()
    .all({ sessionId, turnSequence }) as string[]

/** What the helpers of earlier runs have said was known to answers that go, and to no other. */
export function forgetHeard(connection: Connection, { sessionId, turnSequence }: LaterRuns): void {
  for (const sql of [
    `UPDATE ai_assistant_subagent_events SET transport_ack_run_id = NULL
     WHERE parent_session_id = @sessionId AND transport_ack_run_id IN ${LATER_RUNS}`,
    `UPDATE ai_assistant_subagent_events SET handled_run_id = NULL
     WHERE recipient_session_id = @sessionId AND kind = 'message' AND handled_run_id IN ${LATER_RUNS}`,
  ])
    statement(connection, sql).run({ sessionId, turnSequence })
}

/** Of conversations that are about to be deleted; `tree` is a JSON list of their ids. */
export const deleteHelpersOf = (connection: Connection, tree: string) =>
  statement(
    connection,
    `DELETE FROM ai_assistant_subagents WHERE parent_session_id IN (SELECT value FROM json_each(@tree))
       OR child_session_id IN (SELECT value FROM json_each(@tree))`,
  ).run({ tree })
