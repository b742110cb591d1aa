import type { RunIdentity } from '../../../shared/assistant/index.ts'
import { AuthorIpcError } from '../../ipc/index.ts'
import {
  getModelProviderCredential,
  requireUsableCredential,
  resolveModelCapabilities,
} from '../../models/index.ts'
import { type Connection, type Env, type LocalDatabase, systemEnv } from '../../runtime/index.ts'
import {
  type AppendRunEvent,
  askAgain,
  type AssistantRun,
  createRun,
  findNextRun,
  hasUnknownEffects,
  readRunTurnContext,
  requireRun,
  requireSession,
  writeRunEvents,
} from '../record/index.ts'

/**
 * Goes on where a run was interrupted. That run stays as it ended; another one answers the same message, with the model
 * and the choices of the first, whatever the author has chosen since. Asked twice, it is the same run.
 */
export async function continueInterruptedRun(
  database: LocalDatabase,
  { sessionId, runId: sourceRunId }: RunIdentity,
): Promise<{ runId: string; isNew: boolean }> {
  database.read((db) => {
    const source = requireRun(db, sourceRunId)
    const { provider } = requireUsableCredential(getModelProviderCredential(db, source))
    if (resolveModelCapabilities(provider).apiMode !== source.apiMode)
      refuse('原模型的 API 模式已变更，请恢复原设置后再继续。')
  })
  return writeRunEvents(database, (connection, append) =>
    acceptManualRecovery(connection, append, { sessionId, runId: sourceRunId }),
  )
}

function acceptManualRecovery(
  connection: Connection,
  append: AppendRunEvent,
  { sessionId, runId: sourceRunId }: RunIdentity,
  env: Env = systemEnv,
): { runId: string; isNew: boolean } {
  const source = requireRun(connection, sourceRunId)
  if (source.sessionId !== sessionId || source.status !== 'interrupted')
    refuse('只能继续当前会话中因退出而中断的任务。')
  requireSession(connection, sessionId)
  const next = findNextRun(connection, source)
  if (next && isContinuationOf(source, next)) return { runId: next.id, isNew: false }
  if (next) refuse('此任务之后已有新对话，请从最新任务继续。')
  const turnContext = readRunTurnContext(connection, sourceRunId)
  if (!turnContext) refuse('恢复记录不完整，无法安全继续。')
  if (hasUnknownEffects(connection, sourceRunId))
    refuse('工具结果尚未确认。已保留现有内容，请核实执行结果后再继续。')
  const { role, providerId, modelId, apiMode, userMessageId, toolBundleHash, lastEventSequence } = source
  const run = { sessionId, role, providerId, modelId, apiMode, userMessageId, toolBundleHash }
  const { id } = createRun(connection, { ...run, turnContextJson: JSON.stringify(turnContext) }, env)
  const payload = { sourceRunId, sourceSequence: lastEventSequence }
  append({ runId: id, eventType: 'recovery_source', payload })
  askAgain(connection, append, { sourceRunId, runId: id }, env)
  return { runId: id, isNew: true }
}

const isContinuationOf = (source: AssistantRun, next: AssistantRun): boolean =>
  source.userMessageId !== null && next.userMessageId === source.userMessageId

function refuse(message: string): never {
  throw new AuthorIpcError('CONFLICT', message)
}
