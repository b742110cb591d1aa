import { cutText } from '../../shared/text/index.ts'
import type { ModelMessage } from './stream/types.ts'

/** A character of these scripts is nearly a token by itself; of others, four make one. */
const DENSE = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Thai}ー]/u

/** How servers count a picture of the size in which they are stored here, near enough. */
const PICTURE_TOKENS = 1600
/** Around each message and each call. */
const FRAME_TOKENS = 4
const REQUEST_TOKENS = 3

/** By code unit: a table takes a million characters in 3 ms, the expression fifty times as long. */
let denseUnits: Uint8Array | undefined

function tableOfDenseUnits(): Uint8Array {
  const table = Uint8Array.from({ length: 0x10000 }, (_, unit) =>
    DENSE.test(String.fromCharCode(unit)) ? 1 : 0,
  )
  // Rarer Han characters take two units; the first one tells.
  return table.fill(1, 0xd840, 0xd88e)
}

/** The one estimate of the program. Whoever compares sizes must have them from here. */
export function estimateTokensFromText(text: string): number {
  denseUnits ??= tableOfDenseUnits()
  const trimmed = text.trim()
  const { length } = trimmed
  let dense = 0
  for (let at = 0; at < length; at++) dense += denseUnits[trimmed.charCodeAt(at)]!
  return Math.ceil(0.8 * dense + (length - dense) / 4)
}

/** The beginning of a text, as far as it fits. */
export function cutToTokens(text: string, tokens: number): string {
  const size = estimateTokensFromText(text)
  return size <= tokens ? text : cutText(text, Math.max(0, Math.floor((text.length * tokens) / size)))
}

/** Messages never change, and the long ones stand in request after request. */
const known = new WeakMap<ModelMessage, number>()

/** One message, whoever it is from. */
export function estimateAssistantTokens(message: ModelMessage): number {
  let tokens = known.get(message)
  if (tokens === undefined) known.set(message, (tokens = tokensOf(message)))
  return tokens
}

function tokensOf({ content, toolCalls = [], thinking = [] }: ModelMessage): number {
  const parts = typeof content === 'string' ? [content] : (content ?? [])
  const said = parts.reduce((sum, part) => {
    if (typeof part === 'string') return sum + estimateTokensFromText(part)
    return sum + (part.type === 'text' ? estimateTokensFromText(part.content) : PICTURE_TOKENS)
  }, FRAME_TOKENS)
  const called = toolCalls.reduce(
    (sum, { function: { name, arguments: args } }) =>
      sum + FRAME_TOKENS + estimateTokensFromText(name) + estimateTokensFromText(args),
    0,
  )
  return said + called + thinking.reduce((sum, thought) => sum + estimateTokensFromText(thought.content), 0)
}

/** The messages of one request. */
export const estimateProviderInputTokens = (messages: readonly ModelMessage[]): number =>
  messages.reduce((sum, message) => sum + estimateAssistantTokens(message), REQUEST_TOKENS)

const DEFAULT_ANSWER_TOKENS = 16_384

/** The room that a request leaves for its answer: never so much that the conversation has none. */
export function resolveOutputReserveTokens(
  maxTokens: number | undefined,
  contextWindowTokens: number = Number.POSITIVE_INFINITY,
): number {
  return Math.min(maxTokens ?? DEFAULT_ANSWER_TOKENS, Math.floor(contextWindowTokens / 4))
}

/** How long the summary of so much may become. */
export function compactionSummaryBudgetTokens(
  foldableTokens: number,
  contextWindowTokens: number | null,
): number {
  const foldable = Math.floor(Math.max(0, foldableTokens))
  if (foldable <= 1) return 0
  const share = contextWindowTokens ? Math.floor(contextWindowTokens / 10) : foldable
  return Math.max(1, Math.min(Math.floor(0.65 * foldable), share, 8192))
}
