import { type Connection, type Env, statement, systemEnv } from '../../../runtime/index.ts'
import { recordPorts } from '../ports.ts'
import { findLatestRunId } from '../runs/runs.ts'

/**
 * From here on a summary stands for the older part of a conversation. The latest checkpoint counts; none is ever changed,
 * and what was said stays stored.
 */
export interface CompactionCheckpoint {
  id: string
  /** The last part that the summary stands for. */
  coversThroughOrdinal: number
  /** Earlier parts that the model still gets word for word. */
  retainedPartIds: string[]
  summary: string
  executionFacts: ExecutionFact[]
}

/** A write of the summarised part, as the program knows it; a summary may forget it, or be wrong. */
export interface ExecutionFact {
  instanceId: string
  toolName: string
  state: 'committed' | 'unknown'
  /** The handles of what it wrote. */
  refs: string[]
}

/** Both grow with what they name, so that a later program knows how a stored summary came about. */
export const COMPACTION_COMPILER_VERSION = 1
export const COMPACTION_SUMMARY_PROMPT_VERSION = 1

export function readLatestCompactionCheckpoint(
  connection: Connection,
  sessionId: string,
): CompactionCheckpoint | null {
  // In the order in which they were made, whatever the clock said.
  const row = statement(
    connection,
    `SELECT id, covers_through_ordinal AS coversThroughOrdinal, summary,
       retained_part_ids_json AS retained, execution_facts_json AS facts
     FROM ai_assistant_compaction_checkpoints WHERE session_id = ? ORDER BY rowid DESC LIMIT 1`,
  ).get(sessionId) as
    | (Omit<CompactionCheckpoint, 'retainedPartIds' | 'executionFacts'> &
        Record<'retained' | 'facts', string>)
    | undefined
  if (!row) return null
  const { retained, facts, ...checkpoint } = row
  return {
    ...checkpoint,
    retainedPartIds: JSON.parse(retained) as string[],
    executionFacts: (JSON.parse(facts) as StoredFact[]).flatMap(readFact),
  }
}

type StoredFact = Omit<ExecutionFact, 'refs' | 'state'> & { refs?: string[]; state: string }

/** Earlier versions also named what had not happened, and what they wrote by ids, which no tool takes. */
const readFact = ({ instanceId, toolName, state, refs = [] }: StoredFact): ExecutionFact[] =>
  state === 'committed' || state === 'unknown' ? [{ instanceId, toolName, state, refs }] : []

/** Null when the summary says what must not be stored. */
export function insertCompactionCheckpoint(
  connection: Connection,
  input: Omit<CompactionCheckpoint, 'id'> & { sessionId: string; sourceHash: string },
  env: Env = systemEnv,
): string | null {
  const id = env.uuid()
  const runId = findLatestRunId(connection, input.sessionId) ?? ''
  const summary = recordPorts.whatMayBeStored(connection, { runId, id, kind: 'summary' }, input.summary)
  if (summary === null) return null
  connection
    .prepare(
      `INSERT INTO ai_assistant_compaction_checkpoints (id, session_id, covers_through_ordinal, summary, source_hash,
         compiler_version, summary_prompt_version, created_at, retained_part_ids_json, execution_facts_json)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      id,
      input.sessionId,
      input.coversThroughOrdinal,
      summary,
      input.sourceHash,
      COMPACTION_COMPILER_VERSION,
      COMPACTION_SUMMARY_PROMPT_VERSION,
      env.now(),
      JSON.stringify(input.retainedPartIds),
      JSON.stringify(input.executionFacts),
    )
  return id
}
