import { estimateTokensFromText } from '../../models/index.ts'
import type { LocalDatabase } from '../../runtime/index.ts'
import { forgetTextsNotShown } from '../calls/index.ts'
import type { TranscriptItem } from '../record/index.ts'
import type { ProjectionTarget } from './provider-input.ts'
import { formatToolAnswerText } from './tool-answers.ts'

/** One request beside what its model can take, in the model's own tokens. */
export interface RequestSize {
  windowTokens: number
  /** For the answer. */
  reserveTokens: number
  /** What the request holds beside the conversation. */
  fixedTokens: number
  /** All of it. */
  tokens: number
  tokensOf: (estimate: number) => number
}

/** So many at once: with each request one more, the provider's cache would never hold. */
const AT_ONCE = 8

/**
 * The calls whose results have to be cut down so that a request fits, the oldest first; null when it fits as it is. What
 * they showed is no longer before the model's eyes, and counts as unread from here on.
 */
export async function shortenResults(
  database: LocalDatabase,
  sessionId: string,
  items: readonly TranscriptItem[],
  { windowTokens, reserveTokens, tokens, tokensOf }: RequestSize,
  target: ProjectionTarget,
): Promise<ReadonlySet<string> | null> {
  let excess = tokens + reserveTokens - windowTokens
  if (excess <= 0) return null
  const shortened = new Set<string>()
  const answered = items
    .flatMap((item) => (item.kind === 'tool_step' ? item.calls : []))
    .filter(({ hasResult }) => hasResult)
  for (const call of answered) {
    if (excess <= 0 && shortened.size % AT_ONCE === 0) break
    const { instanceId } = call
    const sizeOf = (options: ProjectionTarget) => estimateTokensFromText(formatToolAnswerText(call, options))
    const saved = sizeOf(target) - sizeOf({ ...target, shortened: new Set([instanceId]) })
    if (saved <= 0) continue
    excess -= tokensOf(saved)
    shortened.add(instanceId)
  }
  await database.writeTransaction((db) =>
    forgetTextsNotShown(db, sessionId, { has: (id) => !shortened.has(id) }),
  )
  return shortened
}
