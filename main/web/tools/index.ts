/*
 * Maps each name by which a model calls a web tool to the factory that builds it.
 */
import type { ToolFactories } from '../../tools/index.ts'
import { listRankings } from './list-rankings.ts'
import { webFetch } from './web-fetch.ts'
import { webSearch } from './web-search.ts'

export const webTools: ToolFactories = {
  web_search: webSearch,
  web_fetch: (scope) => webFetch(scope),
  list_rankings: listRankings,
}
