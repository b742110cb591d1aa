/*
 * Lets a new run answer the message of an interrupted one, which itself stays untouched. A read
 * first checks the provider, then a single `writeRunEvents` callback does all the writing:
 * `acceptManualRecovery` examines the source, creates its successor and notes where that came
 * from. The same function then serves the other runs that `continueOthers` brings up. The caller
 * gets back the successor and the runs it has to drive.
 */
import type { ContinueRefusal, RunIdentity } from '../../../shared/assistant/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import {
  getModelProviderCredential,
  requireUsableCredential,
  resolveModelCapabilities,
} from '../../models/index.ts'
import { type Connection, type Env, type LocalDatabase, systemEnv } from '../../runtime/index.ts'
import { inheritTemplateTurns } from '../../templates/index.ts'
import { assistantPorts } from '../ports.ts'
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
 * and the choices of the first, whatever the author has chosen since. Asked twice, it is the same run. `started` are the runs
 * that are to be driven now.
 */
export async function continueInterruptedRun(
  database: LocalDatabase,
  { sessionId, runId: sourceRunId }: RunIdentity,
): Promise<{ runId: string; started: string[] }> {
  database.read((db) => {
    const source = requireRun(db, sourceRunId)
    const { provider } = requireUsableCredential(getModelProviderCredential(db, source))
    if (resolveModelCapabilities(provider).apiMode !== source.apiMode) refuse('REQUEST_FORMAT_CHANGED')
  })
  return writeRunEvents(database, (connection, append) => {
    const goOn = (interrupted: RunIdentity) => acceptManualRecovery(connection, append, interrupted)
    const { runId, isNew } = goOn({ sessionId, runId: sourceRunId })
    // The successor was there already. An empty `started` keeps the caller from driving it a
    // second time.
    if (!isNew) return { runId, started: [] }
    const others = assistantPorts.continueOthers(connection, { sourceRunId, runId }, (interrupted) => {
      try {
        return goOn(interrupted).runId
      } catch (error) {
        // Refused before anything was written. Whoever has sent it out hears how it stands.
        if (error instanceof AppIpcError) return null
        throw error
      }
    })
    return { runId, started: [runId, ...others] }
  })
}

function acceptManualRecovery(
  connection: Connection,
  append: AppendRunEvent,
  { sessionId, runId: sourceRunId }: RunIdentity,
  env: Env = systemEnv,
): { runId: string; isNew: boolean } {
  const source = requireRun(connection, sourceRunId)
  if (source.sessionId !== sessionId || source.status !== 'interrupted') refuse('NOT_CONTINUABLE')
  requireSession(connection, sessionId)
  // If the source answers message m1, a next run that also answers m1 is handed back as it is. One
  // that answers m2 means the conversation has moved on, and the source is refused.
  const next = findNextRun(connection, source)
  if (next && isContinuationOf(source, next)) return { runId: next.id, isNew: false }
  if (next) refuse('NOT_CONTINUABLE')
  const turnContext = readRunTurnContext(connection, sourceRunId)
  if (!turnContext) refuse('NOT_CONTINUABLE')
  if (hasUnknownEffects(connection, sourceRunId)) refuse('OUTCOME_UNKNOWN')
  const { role, providerId, modelId, apiMode, userMessageId, toolBundleHash, lastEventSequence } = source
  const run = { sessionId, role, providerId, modelId, apiMode, userMessageId, toolBundleHash }
  // The first write. Refusals belong above it: for the other runs an `AppIpcError` is swallowed by
  // the caller, so one thrown further down would leave a half-made run behind.
  const { id } = createRun(connection, { ...run, turnContextJson: JSON.stringify(turnContext) }, env)
  inheritTemplateTurns(connection, sourceRunId, id, env)
  const payload = { sourceRunId, sourceSequence: lastEventSequence }
  append({ runId: id, eventType: 'recovery_source', payload })
  askAgain(connection, append, { sourceRunId, runId: id }, env)
  return { runId: id, isNew: true }
}

/**
 * Without the null check, two runs that answer no message at all would pass for continuations of
 * one another.
 */
const isContinuationOf = (source: AssistantRun, next: AssistantRun): boolean =>
  source.userMessageId !== null && next.userMessageId === source.userMessageId

function refuse(reason: ContinueRefusal): never {
  throw new AppIpcError('CONFLICT', reason)
}
