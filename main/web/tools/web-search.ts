/*
 * Offers the model one web search and passes on what `searchWeb` finds. The schema trims and
 * checks the query first, and the tool's own time limit lies five seconds behind that of the
 * search, so the search's own error comes first.
 */
import { z } from 'zod'
import type { ToolScope } from '../../assistant/index.ts'
import { defineTool } from '../../tools/index.ts'
import { WEB_SEARCH_MAX_LIMIT } from '../search/results.ts'
import { WebSearchError } from '../search/search-error.ts'
import { searchWeb, WEB_SEARCH_TIMEOUT_MS } from '../search/search-web.ts'

const QUERY_MAX_CHARS = 400
/** The search ends by itself before that. */
const TIMEOUT_MS = WEB_SEARCH_TIMEOUT_MS + 5000

export const webSearch = ({ language }: ToolScope) =>
  defineTool({
    description:
      'Search the public web. Answers titles, addresses and a few words of each hit; read the pages that matter with web_fetch before you rely on them. The query goes to a search service: use only the words that the search needs, never a sentence by the author.',
    input: z.strictObject({
      query: z.string().trim().min(1).max(QUERY_MAX_CHARS),
      limit: z.int().min(1).default(WEB_SEARCH_MAX_LIMIT),
    }),
    timeoutMs: () => TIMEOUT_MS,
    // A limit that is too high is lowered to the maximum here; the schema doesn't refuse it.
    run: ({ query, limit }, { signal }) =>
      searchWeb({ query, limit: Math.min(limit, WEB_SEARCH_MAX_LIMIT), signal }).catch((error: unknown) => {
        // Only a `WebSearchError` has an English form; other errors go on unchanged.
        throw error instanceof WebSearchError && language !== 'zh-CN' ? error.inEnglish() : error
      }),
  })
