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

const MESSAGES = {
  aborted: '搜索已停止。',
  policy_refused: '搜索请求被网络安全策略阻止。',
  provider_rejected: '搜索服务拒绝了这次请求。',
  cleanup_failed: '搜索资源未能安全关闭。',
  provider_unavailable: '搜索服务暂不可用。',
  transport_unavailable: '搜索连接暂不可用。',
  timeout: '搜索服务响应超时。',
  protocol_unavailable: '搜索协议暂不可用。',
  tool_unavailable: '搜索工具暂不可用。',
  malformed_content: '搜索服务返回了无法识别的内容。',
}
export type WebSearchCode = keyof typeof MESSAGES

/** The model reads it as the answer to its call. */
export class WebSearchError extends DocumentError {
  override name = 'WebSearchError'
  declare readonly code: WebSearchCode

  constructor(code: WebSearchCode, message = MESSAGES[code]) {
    super(code, message)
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
