import { isRecord } from '../../../shared/json.ts'
import { cutText } from '../../../shared/text/index.ts'
import { DocumentError } from '../../assistant/calls/index.ts'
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

/** In Chinese and in English. */
const MESSAGES = {
  aborted: ['搜索已停止。', 'The search was stopped.'],
  policy_refused: ['搜索请求被网络安全策略阻止。', 'The address of the search service is not to be reached.'],
  provider_rejected: ['搜索服务拒绝了这次请求。', 'The search service has refused this search.'],
  cleanup_failed: ['搜索资源未能安全关闭。', 'The search did not end as it should.'],
  provider_unavailable: ['搜索服务暂不可用。', "The search service doesn't answer now. Try again later."],
  transport_unavailable: ['搜索连接暂不可用。', 'The search service could not be reached.'],
  timeout: ['搜索服务响应超时。', 'The search took too long.'],
  protocol_unavailable: ['搜索协议暂不可用。', 'The search service speaks otherwise than it should.'],
  tool_unavailable: ['搜索工具暂不可用。', 'The search service has no search now.'],
  malformed_content: [
    '搜索服务返回了无法识别的内容。',
    'The search service has answered what nobody can read.',
  ],
} as const satisfies Record<string, readonly [string, string]>
export type WebSearchCode = keyof typeof MESSAGES

/** The model reads it as the answer to its call. */
export class WebSearchError extends DocumentError {
  override name = 'WebSearchError'
  declare readonly code: WebSearchCode

  constructor(code: WebSearchCode, message: string = MESSAGES[code][0]) {
    super(code, message)
  }

  inEnglish(): WebSearchError {
    return new WebSearchError(this.code, MESSAGES[this.code][1])
  }
}

/** Hits as any service sends them, each address once. */
export function normalizeSearchResults(rows: readonly unknown[], limit: number): WebSearchResult[] {
  const results = new Map<string, WebSearchResult>()
  for (const row of rows) {
    if (results.size >= limit) break
    if (!isRecord(row)) continue
    const title = plain(row.title ?? row.name)
    const url = normalizeResultUrl(row.url ?? row.link)
    if (!title || !url || results.has(url)) continue
    const highlights = Array.isArray(row.highlights) ? row.highlights.map(plain).join(' … ') : ''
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
  return /^https?:$/.test(protocol) && href.length <= PUBLIC_URL_MAX_CHARS ? href : undefined
}
