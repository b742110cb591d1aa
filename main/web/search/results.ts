/*
 * Brings hits of unknown shape into one form, for the hosted search and the results page alike. A
 * row is kept only with a title and an http or https address, and the normalized address decides
 * whether two hits are the same.
 */
import { isRecord } from '../../../shared/json.ts'
import { cutText } from '../../../shared/text/index.ts'
import { PUBLIC_URL_MAX_CHARS } from '../../network/index.ts'

export const WEB_SEARCH_MAX_LIMIT = 10
const TITLE_MAX_CHARS = 120
const SNIPPET_MAX_CHARS = 240

export interface WebSearchRequest {
  query: string
  limit: number
  signal: AbortSignal
}

export interface WebSearchResult {
  title: string
  url: string
  /** Empty where the service has sent none. */
  snippet: string
}

/** Hits as any service sends them, each address once. */
export function normalizeSearchResults(rows: readonly unknown[], limit: number): WebSearchResult[] {
  const results = new Map<string, WebSearchResult>()
  for (const row of rows) {
    // Counts the hits that were kept, so rows that are skipped don't use up the limit.
    if (results.size >= limit) break
    if (!isRecord(row)) continue
    const title = plain(row.title ?? row.name)
    const url = normalizeResultUrl(row.url ?? row.link)
    if (!title || !url || results.has(url)) continue
    const highlights = Array.isArray(row.highlights) ? row.highlights.map(plain).join(' … ') : ''
    // The first field with any text is taken, and highlights only when all three are empty.
    const snippet = [row.snippet, row.summary, row.text].map(plain).find(Boolean) ?? highlights
    results.set(url, {
      title: cutText(title, TITLE_MAX_CHARS),
      url,
      snippet: cutText(snippet, SNIPPET_MAX_CHARS),
    })
  }
  return [...results.values()]
}

const plain = (value: unknown): string => (typeof value === 'string' ? value.replace(/\s+/g, ' ').trim() : '')

export function normalizeResultUrl(address: unknown, base?: string): string | undefined {
  if (typeof address !== 'string' || !address.trim() || address.length > PUBLIC_URL_MAX_CHARS)
    return undefined
  if (!URL.canParse(address, base)) return undefined
  const { protocol, href } = new URL(address, base)
  // Measured after parsing as well, since encoding can make the address longer.
  return /^https?:$/.test(protocol) && href.length <= PUBLIC_URL_MAX_CHARS ? href : undefined
}
