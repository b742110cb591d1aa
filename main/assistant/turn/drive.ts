import { defaultMaxListeners, setMaxListeners } from 'node:events'
import { contextWindowOf } from '../../../shared/models/window.ts'
import { AppIpcError, sanitizeErrorText } from '../../ipc/index.ts'
import {
  getModelProviderCredential,
  ModelRunError,
  type NovelTextUsage,
  requireUsableCredential,
  StreamAdmissionError,
  streamNovelText,
} from '../../models/index.ts'
import { type Connection, LocalDataWriteError, type LocalDatabase } from '../../runtime/index.ts'
import { getAppPreferences } from '../../shell/index.ts'
import { createProgressGuard, RunBudgetExhaustedError } from '../calls/index.ts'
import { createRequestInput } from '../context/request-input.ts'
import { buildAssistantSystemPrompt } from '../context/system-prompt.ts'
import { diagnosticsOf, keepDiagnostics } from '../diagnostics/index.ts'
import { assistantPorts } from '../ports.ts'
import { type AssistantRun, requireRun, type RunEnd } from '../record/index.ts'
import { toolScopeOf } from '../tool-scope.ts'
import { compactBeforeRequest } from './compaction.ts'
import { createRunCoordinator, MAX_CALLS_PER_ANSWER, type RunCoordinator } from './coordinator.ts'
import { createToolGate } from './gate.ts'
import { holdForkRequestEnvelope } from './held-requests.ts'
import { createOpenCalls, RunWaits } from './open-calls.ts'
import { AssistantRequestRecovery } from './retries.ts'
import { endWithReceipts } from './run-receipts.ts'
import { toolBundleOf } from './tool-bundle.ts'

/**
 * One turn of a run: requests and tools until the answer has ended or failed. Everything is read from the run's row, and each
 * request is compiled from the stored transcript. Answers how the run has to be closed; once `signal` has aborted, whoever
 * aborted it knows better. Null: the run waits for its author, or for somebody else. A run that has spent its budget gets one
 * last answer, without tools.
 */
export async function streamAssistantRunTurn(
  database: LocalDatabase,
  runId: string,
  signal: AbortSignal,
  isWrapup = false,
): Promise<RunEnd | null> {
  // What breaks a tool ends this turn alone, and must not count as a stop.
  const abortController = new AbortController()
  // Every call listens until it has ended, and an answer can have many.
  setMaxListeners(defaultMaxListeners + MAX_CALLS_PER_ANSWER, abortController.signal)
  const abort = () => abortController.abort(signal.reason)
  signal.addEventListener('abort', abort, { once: true })
  if (signal.aborted) abort()
  try {
    const { run, credential, hasGlobalMemory } = database.read((db) => {
      const stored = requireRun(db, runId)
      return {
        run: stored,
        credential: credentialOf(db, stored),
        hasGlobalMemory: getAppPreferences(db).globalMemoryEnabled,
      }
    })
    const windowTokens =
      credential instanceof ModelRunError ? null : contextWindowOf(credential.provider, credential.modelId)
    const scope = { ...toolScopeOf(database, runId), windowTokens }
    const { sessionId, scopeType, projectId, role, language } = scope
    const tools = await assistantPorts.createAssistantTools(scope)
    const diagnostics = diagnosticsOf(database, run, await toolBundleOf(database, run, tools))
    const toolNames = new Set(tools.map(({ name }) => name))
    const offered = isWrapup ? [] : tools
    const progress = createProgressGuard(database, { runId, language })
    const calls = createOpenCalls(database, runId, offered, { progress, abort: abortController })
    // What the author has approved is done, whatever has become of the model.
    await calls.finish()
    if (credential instanceof ModelRunError) throw credential
    const recovery = new AssistantRequestRecovery(database, runId, abortController.signal)
    const { isRepeating, isSilent, spentOutputTokens } = recovery
    const coordinator = createRunCoordinator(database, runId, new Set(offered.map(({ name }) => name)))
    const systemPrompt = buildAssistantSystemPrompt({
      role,
      scopeType,
      language,
      tools: toolNames,
      hasGlobalMemory,
    })
    const input = await createRequestInput(database, {
      run,
      credential,
      handles: { sessionId, scopeType, projectId },
      windowTokens,
      hasGlobalMemory,
      language,
      systemPrompt,
      tools: offered,
      isWrapup,
      progress,
      isSilent,
      compact: (size, target) => compactBeforeRequest(database, run, size, target, abortController.signal),
    })
    const { prepare, messages } = input
    const listening = recovery.listening(coordinator)
    const request = {
      credential,
      gatewayContext: { conversationId: sessionId, operationId: runId },
      systemPrompts: [systemPrompt],
      // The run's own budget ends it.
      maxIterations: Number.POSITIVE_INFINITY,
      ...createToolGate(
        database,
        { runId, sessionId, isWrapup, isRepeating, prepare, progress, calls },
        offered,
        abortController,
      ),
      messages,
      offeredTools: input.tools,
      abortController,
      wrapFetch: diagnostics?.wrapFetch,
      isRepeatedByCaller: true,
      spentOutputTokens,
      ...listening,
      async onAnswerFinished(...answer: Parameters<RunCoordinator['onAnswerFinished']>) {
        holdForkRequestEnvelope(answer[0], () => ({
          runId,
          stepSequence: coordinator.stepSequence,
          providerId: run.providerId,
          modelId: run.modelId,
          apiMode: run.apiMode,
          systemPrompts: [systemPrompt],
          messages: input.messages(),
          tools: input.tools().flatMap((name) => {
            const tool = offered.find((one) => one.name === name)
            return tool ? [{ name, description: tool.description, inputSchema: tool.inputSchema }] : []
          }),
        }))
        await listening.onAnswerFinished?.(...answer)
      },
      async onUsage(usage: NovelTextUsage) {
        await coordinator.onUsage(usage)
        await input.onUsage(usage)
      },
    }
    for (;;) {
      diagnostics?.beginAttempt()
      try {
        const finalText = await streamNovelText(request)
        // Its model has called something once more instead of answering.
        if (isWrapup && !finalText.trim()) return await endWithReceipts(database, runId)
        return { terminalKind: 'completed', finalText }
      } catch (error) {
        if (error instanceof RunWaits) throw error
        await coordinator.flush()
        const { maxTokens } = credential.provider.parameters
        if (await input.makeRoom(error)) {
          recovery.repeat()
          continue
        }
        if (await recovery.recover(error, coordinator, maxTokens)) continue
        // With something written, a model may have nothing to add. A question without an answer is a failure.
        const isSilent = error instanceof ModelRunError && error.code === 'provider_empty_completion'
        if (!isSilent || isWrapup || !database.read((db) => hasWritten(db, run))) throw error
        return { terminalKind: 'completed' }
      }
    }
  } catch (error) {
    if (error instanceof RunWaits) {
      keepDiagnostics(runId)
      return null
    }
    const isSpent = error instanceof RunBudgetExhaustedError || error instanceof StreamAdmissionError
    if (isSpent && !isWrapup) return streamAssistantRunTurn(database, runId, signal, true)
    if (error instanceof ModelRunError && isWrapup) return endWithReceipts(database, runId)
    return failureOf(error)
  } finally {
    signal.removeEventListener('abort', abort)
  }
}

/** The model that a run is held with, or why it can't be asked. */
function credentialOf(
  connection: Connection,
  run: AssistantRun,
): ReturnType<typeof requireUsableCredential> | ModelRunError {
  try {
    return requireUsableCredential(getModelProviderCredential(connection, run))
  } catch (error) {
    if (!(error instanceof AppIpcError)) throw error
    const code = error.code === 'API_KEY_REQUIRED' ? 'authentication_required' : 'model_unavailable'
    return new ModelRunError(code, error.message)
  }
}

/** Also a run that was interrupted, and for which this one goes on. */
const hasWritten = (connection: Connection, { id, userMessageId }: AssistantRun): boolean =>
  connection
    .prepare(
      `SELECT 1 FROM tool_write_receipts WHERE run_id IN (
         SELECT id FROM ai_assistant_runs WHERE id = ? OR user_message_id = ?) LIMIT 1`,
    )
    .get(id, userMessageId) !== undefined

/** Only a failed write is a failed save; whatever else went wrong says so itself. */
function failureOf(error: unknown): RunEnd {
  const errorMessage = sanitizeErrorText(error instanceof Error ? error.message : String(error))
  const errorCode =
    error instanceof ModelRunError || error instanceof RunBudgetExhaustedError
      ? error.code
      : error instanceof LocalDataWriteError
        ? 'save_failed'
        : 'unknown_error'
  const isQuote = error instanceof ModelRunError && error.isQuote
  return { terminalKind: 'error', errorMessage, errorCode, isQuote }
}
