import type { AuthoredTurn, CreatedRun } from '../../../shared/assistant/index.ts'
import { assistantRuntimeLanguage, type LocalDatabase } from '../../runtime/index.ts'
import {
  requireUsableCredential,
  resolveModelCapabilities,
  resolveWorkloadCredential,
} from '../../models/index.ts'
import { renderReferences } from '../context/references.ts'
import { requireSession, type RunTurnContext, submitAuthoredTurn } from '../record/index.ts'

/**
 * Makes the run that answers a message of the author's. Run and message are stored before the page hears of them;
 * nothing of a turn that is refused is.
 */
export async function createAuthoredAssistantRun(
  database: LocalDatabase,
  request: AuthoredTurn,
): Promise<CreatedRun> {
  const { sessionId, userMessageId, content, composerSegments, model = null } = request
  const runId = await database.writeTransaction((connection) => {
    const { scopeType, projectId } = requireSession(connection, sessionId)
    const { provider, modelId } = requireUsableCredential(
      resolveWorkloadCredential(connection, 'daily_driver', model),
    )
    const turnContext: RunTurnContext = {
      model,
      language: request.language ?? 'zh-CN',
      enabledSkillNames: request.enabledSkillNames ?? [],
      references: request.references ?? [],
      commandInvocation: null,
      creationToolMode: 'blank',
    }
    const { apiMode } = resolveModelCapabilities(provider)
    const referenceContext = renderReferences(
      connection,
      { sessionId, scopeType, projectId },
      turnContext.references,
      assistantRuntimeLanguage(turnContext.language),
    )
    const turn = { sessionId, userMessageId, content, composerSegments, referenceContext, turnContext }
    return submitAuthoredTurn(connection, {
      ...turn,
      origin: 'author',
      providerId: provider.id,
      modelId,
      apiMode,
    }).runId
  })
  return { runId, commandInvocation: null }
}
