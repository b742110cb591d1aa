import type { ModelProvider } from './records.ts'

/** What requests to a model have shown of it. */
export interface LearnedModelSize {
  /** Where its server takes less than was entered, or nothing was. */
  windowTokens?: number
  /** Its own tokens for each one that is estimated. */
  tokensPerEstimate?: number
}

/** How much one request to a model may hold, the answer included. Null while nobody knows. */
export function contextWindowOf(
  { contextWindowTokens, learnedSizes }: Pick<ModelProvider, 'contextWindowTokens' | 'learnedSizes'>,
  modelId: string,
): number | null {
  const learned = learnedSizes?.[modelId]?.windowTokens
  return learned && learned < (contextWindowTokens ?? Infinity) ? learned : contextWindowTokens
}
