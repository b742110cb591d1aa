/*
 * Counts what the tool calls of an interrupted run have left: changes made, calls that never
 * started and calls whose end is unknown. The query settles one outcome for each call, and the
 * counts sort the calls by it and by the kind of tool. A call falls under one heading at most, and
 * one without an outcome under none.
 */
import { earlierTool } from '../../../../shared/assistant/earlier-tools.ts'
import { toolRow } from '../../../../shared/assistant/index.ts'
import type { LeftBehind } from '../../../../shared/assistant/turn/index.ts'
import { type Connection, statement } from '../../../runtime/index.ts'
import { SAFE_EXTERNAL_READS } from '../transcript/index.ts'
import type { ExecutionOutcome } from './tool-instances.ts'

/** Drafts and preparations of the assistant's own ask nobody. */
const changesWhatAuthorsSee = (toolName: string): boolean => {
  // Tools that toolRow doesn't know are looked up among the earlier ones; a name unknown to both
  // counts as no change.
  const row = toolRow(toolName)
  if (!row) return earlierTool(toolName)?.hasWritten === true
  return row.effect === 'local_write' && row.approval !== 'never'
}

/** What the calls of a run that was cut short have done, as far as anybody knows now: some tools ended after it. */
export function countLeftBehind(connection: Connection, runId: string): LeftBehind {
  // The latest late correction outranks the outcome on the call itself. One that carries no
  // executionOutcome yields null, and coalesce falls back to the call's own.
  const calls = statement(
    connection,
    `SELECT p.tool_name AS toolName, coalesce((
         SELECT json_extract(c.payload_json, '$.executionOutcome') FROM ai_assistant_message_parts c
         WHERE c.run_id = p.run_id AND c.kind = 'late_correction'
           AND json_extract(c.payload_json, '$.instanceId') = p.id
         ORDER BY c.ordinal DESC LIMIT 1), p.execution_outcome) AS outcome
     FROM ai_assistant_message_parts p
     WHERE p.run_id = ? AND p.kind = 'tool' AND p.lifecycle_status <> 'rejected'`,
  ).all(runId) as { toolName: string; outcome: ExecutionOutcome | null }[]
  // 'committed' counts whatever the tool, 'succeeded' only for tools whose changes authors see. An
  // unknown end of a tool in SAFE_EXTERNAL_READS isn't reported.
  const count = (isMeant: (call: (typeof calls)[number]) => boolean) => calls.filter(isMeant).length
  return {
    committed: count(
      ({ outcome, toolName }) =>
        outcome === 'committed' || (outcome === 'succeeded' && changesWhatAuthorsSee(toolName)),
    ),
    notStarted: count(({ outcome }) => outcome === 'not_started'),
    unknown: count(
      ({ outcome, toolName }) =>
        outcome?.endsWith('_unknown') === true && !SAFE_EXTERNAL_READS.includes(toolName),
    ),
  }
}
