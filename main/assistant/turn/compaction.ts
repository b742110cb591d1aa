/*
 * Shortens a conversation's history by two routes that both end in compactHistory: ahead of a
 * request of a running turn, and on command between turns. The first weighs the request's size
 * against the model's window, and a map of attempts by session keeps it from repeating a try that
 * gained too little. It brackets the work with run events, while the command has no run and works
 * as an aside that can be aborted. Either way, windows hear of the session once its history got
 * shorter.
 */
import type { SessionCompaction } from '../../../shared/assistant/index.ts'
import { AppIpcError, broadcastToAllWindows } from '../../ipc/index.ts'
import {
  getModelProviderCredential,
  modelFailureForPages,
  resolveModelCapabilities,
} from '../../models/index.ts'
import { assistantRuntimeLanguage, type LocalDatabase, registerAccountCache } from '../../runtime/index.ts'
import { AUTO_COMPACT_THRESHOLD, compactHistory } from '../compaction/index.ts'
import type { ProjectionTarget } from '../context/provider-input.ts'
import type { RequestSize } from '../context/shorten-results.ts'
import {
  type AssistantRun,
  findLiveRun,
  findRun,
  requireSession,
  RunEndedError,
  writeRunEvents,
} from '../record/index.ts'
import { runAside } from './asides.ts'
import { modelOfSession } from './session-model.ts'

interface Attempt {
  runId: string
  windowTokens: number
  /** How long the conversation was; `JUST_NOW` until the next request tells. */
  tokens: number
}

/** Conversations that could not be made short enough. To try again with each request helps nobody. */
const attempts = new Map<string, Attempt>()
const JUST_NOW = 0
registerAccountCache(() => attempts.clear())
const GROWTH_BEFORE_ANOTHER_TRY = 1.1

const isNearlyFull = ({ tokens, reserveTokens, windowTokens }: RequestSize): boolean =>
  tokens + reserveTokens >= AUTO_COMPACT_THRESHOLD * windowTokens

function isWorthAnotherTry(tried: Attempt, runId: string, size: RequestSize): boolean {
  // The earlier try had more room, say 200,000 tokens; for a window of 32,000 its outcome settles
  // nothing.
  if (size.windowTokens < tried.windowTokens) return true
  // What the author has said since can part a message that is too long by itself from the rest.
  if (runId !== tried.runId && size.tokens + size.reserveTokens > size.windowTokens) return true
  // What failed at 90,000 tokens is tried again at 100,000, but not at 95,000. The marker needs
  // its own check, since any size is at least 0 times 1.1.
  return tried.tokens !== JUST_NOW && size.tokens >= tried.tokens * GROWTH_BEFORE_ANOTHER_TRY
}

/** Sums up the older part of a run's conversation before a request that would come close to what its model can read. */
export async function compactBeforeRequest(
  database: LocalDatabase,
  { id: runId, sessionId, userMessageId }: AssistantRun,
  size: RequestSize,
  target: ProjectionTarget,
  signal: AbortSignal,
): Promise<boolean> {
  if (!isNearlyFull(size)) {
    // There is room again, so the old attempt must not hold back the next one.
    attempts.delete(sessionId)
    return false
  }
  const { tokens, windowTokens } = size
  const tried = attempts.get(sessionId)
  if (tried && !isWorthAnotherTry(tried, runId, size)) {
    // The first request after a successful compaction can still be nearly full. Its size becomes
    // the baseline from which the conversation has to grow by a tenth.
    if (tried.tokens === JUST_NOW) attempts.set(sessionId, { ...tried, tokens })
    return false
  }
  await announce(database, runId, 'started')
  try {
    const input = {
      sessionId,
      target,
      currentMessageId: userMessageId,
      room: size,
      isWanted: (db: Parameters<typeof findRun>[0]) => findRun(db, runId)?.status === 'running',
    }
    const hasCompacted = (await compactHistory(database, input, signal)).reached === 'shorter'
    // A try without success keeps the size it began with; after a success the new size isn't known
    // yet. If compactHistory throws, an earlier entry stays as it was.
    attempts.set(sessionId, { runId, windowTokens, tokens: hasCompacted ? JUST_NOW : tokens })
    if (hasCompacted) announceSession(database, sessionId)
    return hasCompacted
  } finally {
    await announce(database, runId, 'ended')
  }
}

async function announce(database: LocalDatabase, runId: string, phase: 'started' | 'ended'): Promise<void> {
  await writeRunEvents(database, (_connection, append) =>
    append({ runId, eventType: 'compaction', payload: { phase } }),
  ).catch((error: unknown) => {
    // The run may end while its history is summed up. Thrown out of the caller's finally block,
    // this error would replace the result.
    if (!(error instanceof RunEndedError)) throw error
  })
}

const announceSession = (database: LocalDatabase, sessionId: string) =>
  broadcastToAllWindows('aiAssistantSessionUpdated', {
    session: database.read((db) => requireSession(db, sessionId)),
  })

/** At the author's command, between turns: all but the last exchange becomes a summary. */
export async function compactAiAssistantSessionCommand(
  database: LocalDatabase,
  { sessionId, language = 'zh-CN' }: { sessionId: string; language?: string },
): Promise<SessionCompaction> {
  const model = database.read((db) => {
    const session = requireSession(db, sessionId)
    if (findLiveRun(db, sessionId))
      throw new AppIpcError('CONFLICT', 'Cannot compact while a turn is in progress.')
    const chosen = modelOfSession(db, session)
    const provider = chosen && getModelProviderCredential(db, chosen).provider
    return provider && { ...chosen, apiMode: resolveModelCapabilities(provider).apiMode }
  })
  const input = model && {
    sessionId,
    currentMessageId: null,
    room: null,
    target: {
      language: assistantRuntimeLanguage(language),
      model,
      reasoning: resolveModelCapabilities(undefined),
    },
  }
  const refused = { compacted: false, coversUntilMessageId: null }
  // Nothing was said yet.
  if (!input) return refused
  const outcome = await runAside(sessionId, async (signal) => {
    const { reached, failure } = await compactHistory(database, input, signal)
    if (reached !== 'failed') return reached
    // Looked at before the failure, so that a compaction ended through abortAsides answers
    // 'stopped' and doesn't throw.
    if (signal.aborted) return 'stopped'
    if (failure) throw modelFailureForPages(failure)
    return reached
  })
  if (outcome === 'nothing') return refused
  // Null means that runAside never began the job, which is told as 'failed'.
  if (outcome !== 'shorter') return { ...refused, reason: outcome ?? 'failed' }
  announceSession(database, sessionId)
  // Read after the work, since the session's row tells how far the summary now reaches.
  const { summaryCoversUntilMessageId } = database.read((db) => requireSession(db, sessionId))
  return { compacted: true, coversUntilMessageId: summaryCoversUntilMessageId }
}
