import { type LocalDatabase, registerAccountCache } from '../../runtime/index.ts'
import { AUTO_COMPACT_THRESHOLD, compactHistory } from '../compaction/index.ts'
import type { ProjectionTarget } from '../context/provider-input.ts'
import type { RequestSize } from '../context/shorten-results.ts'
import { type AssistantRun, findRun, RunEndedError, writeRunEvents } from '../record/index.ts'

/**
 * How long the conversations were that could not be made short enough; `JUST_NOW` until the next request tells. To try
 * again with each request helps nobody.
 */
const triedAt = new Map<string, number>()
const JUST_NOW = 0
registerAccountCache(() => triedAt.clear())
const GROWTH_BEFORE_ANOTHER_TRY = 1.1

const isNearlyFull = ({ tokens, reserveTokens, windowTokens }: RequestSize): boolean =>
  tokens + reserveTokens >= AUTO_COMPACT_THRESHOLD * windowTokens

/** Sums up the older part of a run's conversation before a request that would come close to what its model can read. */
export async function compactBeforeRequest(
  database: LocalDatabase,
  { id: runId, sessionId, userMessageId }: AssistantRun,
  size: RequestSize,
  target: ProjectionTarget,
  signal: AbortSignal,
): Promise<boolean> {
  if (!isNearlyFull(size)) {
    triedAt.delete(sessionId)
    return false
  }
  const tried = triedAt.get(sessionId)
  if (tried === JUST_NOW) triedAt.set(sessionId, size.tokens)
  if (tried === JUST_NOW || size.tokens < (tried ?? 0) * GROWTH_BEFORE_ANOTHER_TRY) return false
  await announce(database, runId, 'started')
  try {
    const input = {
      sessionId,
      target,
      currentMessageId: userMessageId,
      room: size,
      isWanted: (db: Parameters<typeof findRun>[0]) => findRun(db, runId)?.status === 'running',
    }
    const hasCompacted = await compactHistory(database, input, signal)
    triedAt.set(sessionId, hasCompacted ? JUST_NOW : size.tokens)
    return hasCompacted
  } finally {
    await announce(database, runId, 'ended')
  }
}

async function announce(database: LocalDatabase, runId: string, phase: 'started' | 'ended'): Promise<void> {
  await writeRunEvents(database, (_connection, append) =>
    append({ runId, eventType: 'compaction', payload: { phase } }),
  ).catch((error: unknown) => {
    if (!(error instanceof RunEndedError)) throw error
  })
}
