/*
 * Sums up the latest run of each conversation of the author's that has one. A single query gathers
 * the row, the newest payloads of its journal and several flags; listRunSummaries then turns these
 * into what is shown, such as whether a run can be continued or is unseen. The SQL fragments are
 * built as text and expect the run under the alias r, so a query that embeds them has to use that
 * name.
 */
import { isTerminalRunStatus } from '../../../../shared/assistant/index.ts'
import type { AssistantRunSummary, RunUsage } from '../../../../shared/assistant/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import type { Connection } from '../../../runtime/index.ts'
import { hasSentOut, stateOfHelpers } from '../helpers.ts'
import { recordPorts } from '../ports.ts'
import { authorSessionClause } from '../sessions/sessions.ts'
import { SAFE_EXTERNAL_READS } from '../transcript/index.ts'

/** True for a run of `r` that may have changed something of which nobody knows whether it did. */
const HAS_UNKNOWN_EFFECTS = `EXISTS (
  SELECT 1 FROM ai_assistant_message_parts p WHERE p.run_id = r.id AND p.kind = 'tool'
    AND p.execution_outcome IN ('failed_unknown', 'interrupted_unknown')
    AND p.tool_name NOT IN (${SAFE_EXTERNAL_READS.map((name) => `'${name}'`).join(', ')})
    AND NOT EXISTS (SELECT 1 FROM tool_write_receipts w WHERE w.tool_instance_id = p.id)
    AND NOT ${hasSentOut('r.id', "json_extract(p.payload_json, '$.recoveryChildId')")})`

/**
 * The same condition that denies canContinue in the summaries, asked here for one run. An unknown
 * run answers false.
 */
export const hasUnknownEffects = (connection: Connection, runId: string): boolean =>
  connection
    .prepare(`SELECT 1 FROM ai_assistant_runs r WHERE r.id = ? AND ${HAS_UNKNOWN_EFFECTS}`)
    .get(runId) !== undefined

/**
 * The event type goes into the SQL as text, so pass fixed names, as SUMMARIES does. The result is
 * NULL when the run has no event of that type.
 */
const lastPayload = (eventType: string) => `(
  SELECT payload_json FROM ai_assistant_run_events
  WHERE run_id = r.id AND event_type = '${eventType}' ORDER BY sequence DESC LIMIT 1)`

/**
 * The inner join leaves out conversations without a run. Where nothing was seen yet, the seen turn
 * counts as 0, so turn 1 is new; with turn 2 seen, turn 3 is new and turn 2 is not. IS, unlike =,
 * gives 0 and not NULL when no command is active.
 */
const SUMMARIES = `
  SELECT r.id AS runId, r.session_id AS sessionId, r.status, r.waiting_interaction_kind AS waitingInteractionKind,
    r.error_code AS errorCode, r.last_event_sequence AS lastEventSequence, r.started_at AS startedAt,
    r.finished_at AS finishedAt, r.updated_at AS updatedAt,
    EXISTS (SELECT 1 FROM ai_assistant_message_parts p WHERE p.run_id = r.id AND p.kind = 'tool'
      AND p.lifecycle_status IN ('approval_required', 'ask_pending')) AS hasCards,
    r.turn_context_json IS NOT NULL AND NOT ${HAS_UNKNOWN_EFFECTS} AS isSafe,
    ${lastPayload('usage')} AS usageJson, ${lastPayload('provider_retry')} AS retryJson,
    ${lastPayload('compaction')} AS compactionJson,
    ${stateOfHelpers('s.id')} AS helpers, s.active_command IS 'deconstruct' AS isForBook,
    r.turn_sequence > coalesce((SELECT seen.turn_sequence FROM ai_assistant_runs seen
      WHERE seen.id = s.last_seen_terminal_run_id), 0) AS isNew
  FROM ai_assistant_sessions s
  JOIN ai_assistant_runs r ON r.id = (
    SELECT id FROM ai_assistant_runs WHERE session_id = s.id ORDER BY turn_sequence DESC LIMIT 1)
  WHERE ${authorSessionClause('s')}
  ORDER BY r.updated_at DESC, r.turn_sequence DESC`

/**
 * The row as the query gives it: SQLite answers conditions with 0 or 1, and payloads are still
 * JSON text.
 */
type SummaryRow = Omit<
  AssistantRunSummary,
  'canContinue' | 'networkWaiting' | 'compacting' | 'lastUsage' | 'unseen' | 'helpers' | 'readsBook'
> &
  Record<'hasCards' | 'isSafe' | 'isNew' | 'isForBook', number> &
  Record<'usageJson' | 'retryJson' | 'compactionJson', string | null> & {
    helpers: AssistantRunSummary['helpers'] | null
  }

/** The latest run of every conversation of the author's. */
export function listRunSummaries(connection: Connection): AssistantRunSummary[] {
  return (connection.prepare(SUMMARIES).all() as SummaryRow[]).map((row) => {
    // The helper columns are taken out here so that the spread below doesn't carry them into the
    // summary.
    const { hasCards, isSafe, isNew, isForBook, usageJson, retryJson, compactionJson, helpers, ...summary } =
      row
    // With every card decided the run is about to go on.
    const status = row.status === 'waiting_user' && !hasCards ? 'running' : row.status
    // Follows the status as shown, so a waiting run with no open card can also count as compacting
    // or waiting for the network.
    const isRunning = status === 'running'
    // Follows the stored status. A live run is unseen whatever was seen before, and the port is
    // asked about books for live runs alone.
    const isLive = !isTerminalRunStatus(row.status)
    return {
      ...summary,
      status,
      canContinue: status === 'interrupted' && isSafe === 1,
      networkWaiting: isRunning && parsedRecord(retryJson).reason === 'network_unavailable',
      compacting: isRunning && parsedRecord(compactionJson).phase === 'started',
      lastUsage: usageOf(parsedRecord(usageJson)),
      ...(helpers && { helpers }),
      readsBook: isForBook === 1 || (isLive && recordPorts.readsBook(connection, row.runId)),
      unseen: isLive || isNew === 1,
    }
  })
}

const USAGE_FIELDS = [
  'inputTokens',
  'outputTokens',
  'requestInputTokens',
  'requestOutputTokens',
  'requestCachedInputTokens',
] as const

/**
 * Keeps the listed fields that are numbers. Both totals are required: inputTokens 10 with
 * outputTokens 5 gives a usage, inputTokens 10 alone gives null, and so does a run without a usage
 * event. The request fields may be missing.
 */
function usageOf(payload: Record<string, unknown>): RunUsage | null {
  const counts = Object.fromEntries(
    USAGE_FIELDS.flatMap((name) => (typeof payload[name] === 'number' ? [[name, payload[name]]] : [])),
  ) as Partial<RunUsage>
  return counts.inputTokens === undefined || counts.outputTokens === undefined ? null : (counts as RunUsage)
}
