import type { AiAssistantSession } from '../../../shared/assistant/index.ts'
import { cutText } from '../../../shared/text/index.ts'
import {
  ModelRunError,
  requireUsableCredential,
  resolveAsideCredential,
  streamNovelText,
} from '../../models/index.ts'
import { fillCopy, TITLE_PROMPT } from '../../prompts/index.ts'
import { assistantRuntimeLanguage, type LocalDatabase } from '../../runtime/index.ts'
import { readRunTurnContext, recordPorts, requireRun } from '../record/index.ts'
import {
  ASSISTANT_SESSION_TITLE_MAX_CODE_POINTS,
  classifyTrivialAssistantSessionTitle,
  cleanGeneratedTitle,
} from './clean.ts'
import {
  adoptAssistantSessionGeneratedTitle,
  claimAssistantSessionTitleGeneration,
  takeBackTitleAttempt,
} from './store.ts'

/** More tells a model nothing new about what the author wants. */
const SOURCE_CHARS = 4000

/** A few words take seconds. A server that is silent for longer would only keep others waiting. */
const TITLE_MS = 60_000

/**
 * Names a conversation by what its author has said first. It is done after an answer, since some servers take one request
 * at a time. Until it succeeds the first words are the title; what fails is tried again after the next answer.
 */
export async function generateSessionTitle(
  database: LocalDatabase,
  runId: string,
  signal: AbortSignal,
): Promise<AiAssistantSession | null> {
  const { run, language } = database.read((db) => ({
    run: requireRun(db, runId),
    language: assistantRuntimeLanguage(readRunTurnContext(db, runId)?.language),
  }))
  const { sessionId } = run
  const claim = await database.writeTransaction((db) =>
    claimAssistantSessionTitleGeneration(db, { sessionId, language }),
  )
  if (!claim) return null
  const adopt = (title: string) =>
    database.writeTransaction((db) => adoptAssistantSessionGeneratedTitle(db, claim, title))
  const greeting = classifyTrivialAssistantSessionTitle(claim.authoredContent)
  if (greeting) return adopt(greeting)

  const { provider, ...credential } = requireUsableCredential(
    database.read((db) => resolveAsideCredential(db, run)),
  )
  const { reasoningEffort: _, ...parameters } = provider.parameters
  const answer = await streamNovelText({
    credential: { ...credential, provider: { ...provider, parameters } },
    systemPrompts: [fillCopy(TITLE_PROMPT[language], { max: ASSISTANT_SESSION_TITLE_MAX_CODE_POINTS })],
    messages: [{ role: 'user', content: cutText(claim.authoredContent.trim(), SOURCE_CHARS) }],
    gatewayContext: { conversationId: sessionId, operationId: `title:${claim.claimId}` },
    abortController: { signal: AbortSignal.any([signal, AbortSignal.timeout(TITLE_MS)]) },
  }).catch(async (error: unknown) => {
    // Whoever had to give way has not tried, and nobody who is offline.
    const isUnreached = error instanceof ModelRunError && !error.reachedServer
    if (signal.aborted || isUnreached)
      await database.writeTransaction((db) => takeBackTitleAttempt(db, claim))
    throw error
  })
  const title = database.read((db) =>
    recordPorts.whatMayBeStored(db, { runId, kind: 'title' }, cleanGeneratedTitle(answer)),
  )
  return title ? adopt(title) : null
}
