import { toolRow } from '../../../shared/assistant/index.ts'
import type { LocalDatabase } from '../../runtime/index.ts'
import {
  readToolInstance,
  setToolLifecycle,
  settleUnstarted,
  type ToolInstance,
  writeRunEvents,
} from '../record/index.ts'
import { claimRunBudget } from './budget.ts'
import { assertRunExecutionAllowed } from './permission.ts'
import { refusal } from './refusals.ts'

const NOT_APPROVED = refusal('NOT_APPROVED', 'The author has not decided on this call, and it did not run.')

const BUDGET_SPENT = refusal(
  'RUN_BUDGET_EXHAUSTED',
  "This run has no calls left, and this one didn't run. Answer from the results you have.",
)

/**
 * The last guard before a tool's body: the framework runs whatever call is open, also one that nobody has approved.
 * Answers false when the call is not to run; it is settled then, or waits for its author.
 */
export function beginToolExecution(database: LocalDatabase, { id, runId }: ToolInstance): Promise<boolean> {
  return writeRunEvents(database, (connection, append) => {
    assertRunExecutionAllowed(connection, runId)
    const call = readToolInstance(connection, id)
    if (call?.lifecycleStatus !== 'awaiting_execution') return false
    const { providerCallId: toolCallId, toolName } = call
    const refused = !mayRun(call)
      ? NOT_APPROVED
      : !claimRunBudget(connection, append, runId, { kind: 'tool', toolCallId }) && BUDGET_SPENT
    if (refused) {
      settleUnstarted(connection, append, id, refused)
      return false
    }
    setToolLifecycle(connection, id, 'running')
    append({
      runId,
      eventType: 'tool_call_execution_started',
      payload: { toolCallId, toolName, toolInstanceId: id },
    })
    return true
  })
}

/** Of a tool that may need its author, only the gate's own verdict says that this call does not. */
function mayRun({ toolName, server, interaction }: ToolInstance): boolean {
  if (toolRow(toolName)?.approval === 'never') return true
  const verdict = server.approval as { needed?: boolean } | undefined
  return verdict?.needed === false || interaction?.approved === true
}
