import { toolRow } from '../../../shared/assistant/index.ts'
import type { Connection, LocalDatabase } from '../../runtime/index.ts'
import { readToolInstance, setToolLifecycle, type ToolInstance, writeRunEvents } from '../record/index.ts'
import { callPorts } from './ports.ts'

/** A run that may not act any longer. Its model is told not to try again. */
export class AssistantExecutionRevokedError extends Error {
  override name = 'AssistantExecutionRevokedError'
}

/** Asked before every call and inside each of its writes: whatever ended the run meanwhile, nothing lands afterwards. */
export function assertRunExecutionAllowed(connection: Connection, runId: string): void {
  const run = connection
    .prepare(
      `SELECT r.status, s.id AS sessionId, s.revoked_at AS revokedAt, a.status AS agentStatus
       FROM ai_assistant_runs r
         LEFT JOIN ai_assistant_sessions s ON s.id = r.session_id
         LEFT JOIN ai_assistant_subagents a ON a.child_run_id = r.id
       WHERE r.id = ?`,
    )
    .get(runId) as
    | { status: string; sessionId: string | null; revokedAt: number | null; agentStatus: string | null }
    | undefined
  const refuse = (message: string) => {
    throw new AssistantExecutionRevokedError(message)
  }
  if (!run?.sessionId) refuse('该会话已被删除，工具执行已拒绝。请不要重试：这次对话的写入授权已经收回。')
  else if (run.revokedAt !== null) refuse('该会话正在被删除（授权已撤销），工具执行已拒绝。请不要重试。')
  else if (run.agentStatus === 'waiting_parent') refuse('子任务正在等待主 agent 回复，暂不能执行工具或请求。')
  else if (run.status !== 'running' && run.status !== 'waiting_user')
    refuse('该次运行已结束（已停止或已完成），工具执行已拒绝。请不要重试。')
  callPorts.assertDelegationAuthorization(connection, runId)
}

/**
 * The last guard before a tool's body: the framework runs whatever call is open, also one that nobody has approved.
 * Answers false when the call is not to run; it is settled then, or waits for its author.
 */
export function beginToolExecution(database: LocalDatabase, { id, runId }: ToolInstance): Promise<boolean> {
  return writeRunEvents(database, (connection, append) => {
    assertRunExecutionAllowed(connection, runId)
    const call = readToolInstance(connection, id)
    if (call?.lifecycleStatus !== 'awaiting_execution' || !mayRun(call)) return false
    setToolLifecycle(connection, id, 'running')
    const { providerCallId: toolCallId, toolName } = call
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
