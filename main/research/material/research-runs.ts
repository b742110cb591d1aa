import { isTerminalRunStatus } from '../../../shared/assistant/index.ts'
import { findRun, getActiveAgentCommand, readRunTurnContext } from '../../assistant/record/index.ts'
import { type Connection, registerAccountCache, statement } from '../../runtime/index.ts'
import { keepForRun, readTextsOf, readTogether } from './held-values.ts'

export const DECONSTRUCT = 'deconstruct'

interface KnownRun {
  sessionId: string
  isResearch: boolean
  isHelper: boolean
}

/** Asked with every piece that a model says. */
const runs = new Map<string, KnownRun>()
registerAccountCache(() => runs.clear())

/**
 * Where a run belongs, and whether it reads a book. A later run of the same conversation still sees what was read, so its
 * words are looked at as well (`seesBook`).
 */
export function researchRun(
  connection: Connection,
  runId: string,
): (KnownRun & { seesBook: boolean }) | undefined {
  let run = runs.get(runId)
  if (!run) {
    run = readRun(connection, runId)
    if (!run) return undefined
    runs.set(runId, run)
  }
  return { ...run, seesBook: run.isResearch || readTextsOf(run.sessionId) !== undefined }
}

export const isResearchRun = (connection: Connection, runId: string): boolean =>
  researchRun(connection, runId)?.isResearch ?? false

/** Also of what its conversation has read earlier. */
export const seesBook = (connection: Connection, runId: string): boolean =>
  researchRun(connection, runId)?.seesBook ?? true

/** From here on the run reads a book. */
export function markResearchRun(connection: Connection, runId: string): void {
  const run = researchRun(connection, runId)
  if (run) runs.set(runId, { ...run, isResearch: true })
}

function readRun(connection: Connection, runId: string): KnownRun | undefined {
  const run = findRun(connection, runId)
  if (!run) return undefined
  const { sessionId } = run
  const sender = findSender(connection, sessionId)
  const isForResearch = sender !== undefined && isResearchRun(connection, sender.id)
  if (!isTerminalRunStatus(run.status)) {
    keepForRun(sessionId)
    if (isForResearch) readTogether(sessionId, sender.sessionId)
  }
  const context = readRunTurnContext(connection, runId)
  const isResearch =
    isForResearch ||
    context?.ephemeralResearchInput === 1 ||
    context?.commandInvocation?.slug === DECONSTRUCT ||
    (context?.references ?? []).some(({ type }) => type === 'research_source' || type === 'deconstruction') ||
    getActiveAgentCommand(connection, sessionId)?.name === DECONSTRUCT ||
    hasReadBook(connection, sessionId, runId)
  return { sessionId, isResearch, isHelper: sender !== undefined }
}

/** The latest run of the conversation that a helper works for: only while that is at work, anything is sent to it. */
const findSender = (
  connection: Connection,
  sessionId: string,
): { id: string; sessionId: string } | undefined =>
  statement(
    connection,
    `SELECT r.id, r.session_id AS sessionId FROM ai_assistant_sessions s
       JOIN ai_assistant_runs r ON r.session_id = s.parent_session_id
     WHERE s.id = ? ORDER BY r.turn_sequence DESC, r.started_at DESC LIMIT 1`,
  ).get(sessionId) as { id: string; sessionId: string } | undefined

/** Whether the author wants a book taken apart now: what was read earlier makes a research run, too. */
export const isDeconstructing = (
  connection: Connection,
  { sessionId, runId }: { sessionId: string; runId: string },
): boolean =>
  getActiveAgentCommand(connection, sessionId)?.name === DECONSTRUCT ||
  statement(
    connection,
    `SELECT EXISTS (SELECT 1 FROM ai_assistant_message_parts WHERE run_id = ? AND tool_name = 'read_skill'
       AND json_extract(payload_json, '$.args') LIKE '%"${DECONSTRUCT}"%')`,
  )
    .pluck()
    .get(runId) === 1

const hasReadBook = (connection: Connection, sessionId: string, runId: string): boolean =>
  statement(
    connection,
    `SELECT EXISTS (SELECT 1 FROM research_run_owners WHERE run_id = @runId)
       OR EXISTS (SELECT 1 FROM research_reader_delegations WHERE child_session_id = @sessionId)
       OR EXISTS (
         SELECT 1 FROM ai_assistant_message_parts WHERE run_id = @runId AND kind = 'tool'
           AND (tool_name = 'read_research_source'
             OR tool_name = 'read_skill' AND json_extract(payload_json, '$.args') LIKE '%"${DECONSTRUCT}"%'))`,
  )
    .pluck()
    .get({ sessionId, runId }) === 1
