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

/** Of the window, so much at once: with each request a little more, the provider's cache would never hold. */
const STEP = 1 / 8

/**
 * The calls whose results have to be cut down so that a request fits, the oldest first; null when it fits as it is. What the
 * latest step has brought is cut only where nothing else helps. What they showed is no longer before the model's eyes, and
 * counts as unread from here on.
 */
export async function shortenResults(
  database: LocalDatabase,
  sessionId: string,
  items: readonly TranscriptItem[],
  { windowTokens, reserveTokens, tokens, tokensOf }: RequestSize,
  target: ProjectionTarget,
): Promise<ReadonlySet<string> | null> {
  const excess = tokens + reserveTokens - windowTokens
  if (excess <= 0) return null
  const inSteps = Math.ceil(excess / (windowTokens * STEP)) * windowTokens * STEP
  const shortened = new Set<string>()
  const steps = items.filter((item) => item.kind === 'tool_step')
  let saved = 0
  for (const step of steps)
    for (const call of step.calls) {
      if (!call.hasResult || saved >= (step === steps.at(-1) ? excess : inSteps)) continue
      const { instanceId } = call
      const sizeOf = (options: ProjectionTarget) =>
        estimateTokensFromText(formatToolAnswerText(call, options))
      const less = sizeOf(target) - sizeOf({ ...target, shortened: new Set([instanceId]) })
      if (less <= 0) continue
      saved += tokensOf(less)
      shortened.add(instanceId)
    }
  await database.writeTransaction((db) =>
    forgetTextsNotShown(db, sessionId, { has: (id) => !shortened.has(id) }),
  )
  return shortened
}
