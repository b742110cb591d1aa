/*
 * Recasts the stored call of an earlier search as two JSON strings, one with the query and one
 * with the items found. Gives undefined for other tools and for results without a list.
 */
import { recordsOf, textOf } from '../result.ts'
import type { Told } from './changes.ts'

const SEARCHES = ['list_documents', 'search_documents', 'grep_search', 'search_tool_result']

/** What was searched for, and found, as today's search tells it. Addresses are for the program alone. */
export function foundDocuments(toolName: string, { args, result }: Told) {
  const found = result.items ?? result.matches ?? result.results
  if (!SEARCHES.includes(toolName) || !Array.isArray(found)) return undefined
  const items = recordsOf(found).map(({ title, excerpt, hits, description, ...entry }, index) => ({
    ...entry,
    path: String(index),
    title: /^\w+:\/\//.test(String(title)) ? undefined : title,
    hits:
      hits ?? [{ offset: 0, excerpt: textOf(excerpt) ?? description }].filter((hit) => textOf(hit.excerpt)),
  }))
  const query = [args.query, args.contentQuery, args.titleQuery, args.pattern].map(textOf).find(Boolean)
  const hasMore = result.hasMore === true || textOf(result.nextCursor) !== undefined
  return { argsText: JSON.stringify({ query }), resultPreview: JSON.stringify({ items, hasMore }) }
}
