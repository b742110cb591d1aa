import type { Connection } from '../../runtime/index.ts'
import { callPorts } from './ports.ts'

/** A run that may not act any longer. Its model is told not to try again. */
export class AssistantExecutionRevokedError extends Error {
  override name = 'AssistantExecutionRevokedError'
}

/** Asked before every call and inside each of its writes: whatever ended the run meanwhile, nothing lands afterwards. */
export function assertRunExecutionAllowed(connection: Connection, runId: string): void {
  const run = connection
    .prepare(
      `SELECT r.status, s.id AS sessionId, s.revoked_at AS revokedAt
       FROM ai_assistant_runs r LEFT JOIN ai_assistant_sessions s ON s.id = r.session_id
       WHERE r.id = ?`,
    )
    .get(runId) as { status: string; sessionId: string | null; revokedAt: number | null } | undefined
  const refuse = (message: string) => {
    throw new AssistantExecutionRevokedError(message)
  }
  if (!run?.sessionId) refuse('该会话已被删除，工具执行已拒绝。请不要重试：这次对话的写入授权已经收回。')
  else if (run.revokedAt !== null) refuse('该会话正在被删除（授权已撤销），工具执行已拒绝。请不要重试。')
  else if (run.status !== 'running' && run.status !== 'waiting_user')
    refuse('该次运行已结束（已停止或已完成），工具执行已拒绝。请不要重试。')
  callPorts.assertDelegationAuthorization(connection, runId)
}
