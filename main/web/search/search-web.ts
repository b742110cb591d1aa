/*
 * Runs one search over two services, the second only when the first has failed. The deadline of
 * the first hangs on that of the whole search, which hangs on the caller's signal. The inner try
 * decides about the second service, and the outer one reduces what is left to a few codes.
 */
import { createPageDeadline } from '../pages/deadline.ts'
import { searchExa } from './hosted.ts'
import { searchDuckDuckGo } from './results-page.ts'
import type { WebSearchRequest, WebSearchResult } from './results.ts'
import { WebSearchError } from './search-error.ts'

export const WEB_SEARCH_TIMEOUT_MS = 20_000

export interface WebSearchOutcome {
  /** Who has answered. */
  provider: 'exa-mcp' | 'duckduckgo-html'
  results: WebSearchResult[]
  diagnostics: { fallback: false } | { fallback: true; fallbackReason: string }
}

type Search = (request: WebSearchRequest) => Promise<WebSearchResult[]>

/**
 * Asks the hosted search, and a results page when that has no answer. Both together have the time of one search, of which the
 * first gets half.
 */
export async function searchWeb(
  { signal: caller, ...wanted }: WebSearchRequest,
  {
    hosted = searchExa,
    resultsPage = searchDuckDuckGo,
    timeoutMs = WEB_SEARCH_TIMEOUT_MS,
  }: { hosted?: Search; resultsPage?: Search; timeoutMs?: number } = {},
): Promise<WebSearchOutcome> {
  const whole = createPageDeadline(caller, timeoutMs)
  // With 20 seconds for all, the hosted search has 10. If it fails after one, the results page
  // still has 19.
  const half = createPageDeadline(whole.signal, timeoutMs / 2)
  try {
    try {
      // An empty list is an answer as well and asks nobody else.
      const results = await hosted({ ...wanted, signal: half.signal })
      return { provider: 'exa-mcp', results, diagnostics: { fallback: false } }
    } catch (error) {
      const { code } = error as WebSearchError
      if (whole.signal.aborted || code === 'cleanup_failed') throw error
      // The deadline is asked before the code, because a search that was cut off reports whatever
      // the abort has led to.
      const fallbackReason = half.wasTimedOut() ? 'timeout' : (code ?? 'transport_unavailable')
      const results = await resultsPage({ ...wanted, signal: whole.signal })
      return { provider: 'duckduckgo-html', results, diagnostics: { fallback: true, fallbackReason } }
    }
  } catch (error) {
    // Goes before the other reasons, so a failed cleanup stays visible even when the search was
    // stopped or too late.
    if (error instanceof WebSearchError && error.code === 'cleanup_failed') throw error
    if (whole.wasCallerAborted()) throw new WebSearchError('aborted')
    if (whole.wasTimedOut()) throw new WebSearchError('timeout', '搜索执行超时。')
    throw new WebSearchError('provider_unavailable', '网络搜索暂时不可用，请稍后再试。')
  } finally {
    half.dispose()
    whole.dispose()
  }
}
