import { isRecord } from '../../../shared/json.ts'
import type { NovelTextUsage } from './types.ts'

/** Some servers count in texts, or below zero. */
export const isCount = (tokens: unknown): tokens is number =>
  Number.isSafeInteger(tokens) && Number(tokens) >= 0

const isCost = (cost: unknown): cost is number => Number.isFinite(cost) && Number(cost) >= 0

const CACHE_WRITES = ['cache_creation_input_tokens', 'cache_write_tokens', 'cache_creation_tokens']

/** What a server says of its bill. Each has names of its own, and the framework passes on none of them. */
export function billedUsage(usage: unknown): Pick<NovelTextUsage, 'cacheWriteTokens' | 'providerCost'> {
  if (!isRecord(usage)) return {}
  const { cost, prompt_tokens_details: ofPrompt, input_tokens_details: ofInput } = usage
  const details = [usage, ofPrompt, ofInput].filter(isRecord)
  const cacheWriteTokens = details.flatMap((named) => CACHE_WRITES.map((name) => named[name])).find(isCount)
  return {
    ...(cacheWriteTokens !== undefined && { cacheWriteTokens }),
    ...(isCost(cost) && { providerCost: cost }),
  }
}
