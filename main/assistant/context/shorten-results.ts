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

/** Leaves the head of a result, by which the model knows it and reads on. */
export const SHORTENED_RESULT_BYTES = 1024

/**
 * The calls whose results have to be cut down so that a request fits, the oldest first, and how long each may be; null when it
 * fits as it is. What the latest step has brought is what the model has just asked for: of that it loses only what has to go.
 * What the others showed is no longer before the model's eyes, and counts as unread from here on.
 */
export async function shortenResults(
  database: LocalDatabase,
  sessionId: string,
  items: readonly TranscriptItem[],
  { windowTokens, reserveTokens, tokens, tokensOf }: RequestSize,
  target: ProjectionTarget,
): Promise<ReadonlyMap<string, number> | null> {
  const excess = tokens + reserveTokens - windowTokens
  if (excess <= 0) return null
  const inSteps = Math.ceil(excess / (windowTokens * STEP)) * windowTokens * STEP
  const shortened = new Map<string, number>()
  const steps = items.filter((item) => item.kind === 'tool_step')
  let saved = 0
  for (const step of steps)
    for (const call of step.calls) {
      const isLatest = step === steps.at(-1)
      if (!call.hasResult || saved >= (isLatest ? excess : inSteps)) continue
      const { instanceId } = call
      const textOf = (bytes?: number) =>
        formatToolAnswerText(call, {
          ...target,
          shortened: bytes === undefined ? undefined : new Map([[instanceId, bytes]]),
        })
      const whole = textOf()
      const lessWith = (bytes: number) =>
        tokensOf(estimateTokensFromText(whole) - estimateTokensFromText(textOf(bytes)))
      let bytes = SHORTENED_RESULT_BYTES
      let less = lessWith(bytes)
      if (less <= 0) continue
      if (isLatest)
        for (let wider = bytes * 2; wider < Buffer.byteLength(whole); wider *= 2) {
          const lessOfWider = lessWith(wider)
          if (saved + lessOfWider < excess) break
          ;[bytes, less] = [wider, lessOfWider]
        }
      saved += less
      shortened.set(instanceId, bytes)
    }
  await database.writeTransaction((db) =>
    forgetTextsNotShown(db, sessionId, { has: (id) => !shortened.has(id) }),
  )
  return shortened
}
