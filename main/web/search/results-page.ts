import type { DefaultTreeAdapterTypes as Html } from 'parse5'
import { fetchPublicUrl } from '../../network/index.ts'
import { attributeOf, elementsOf, parsePage, textOf } from '../html.ts'
import { readBoundedBody } from '../pages/bounded-body.ts'
import { REDIRECT_STATUS } from '../pages/read-web-page.ts'
import { webPorts } from '../ports.ts'
import {
  normalizeResultUrl,
  normalizeSearchResults,
  type WebSearchRequest,
  WebSearchError,
  type WebSearchResult,
} from './results.ts'

const SITE = 'https://html.duckduckgo.com'
const BODY_MAX_BYTES = 2 * 1024 * 1024
const MAX_ELEMENTS = 20_000
const USUAL_USER_AGENT =
  'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/156.0.0.0 Safari/537.36'

const unavailable = (message: string) => new WebSearchError('provider_unavailable', message)

/** Searches by a page that is made for browsers without scripts. */
export async function searchDuckDuckGo(
  { query, limit, signal }: WebSearchRequest,
  fetchImpl: typeof fetchPublicUrl = fetchPublicUrl,
): Promise<WebSearchResult[]> {
  const url = new URL('/html/', SITE)
  url.searchParams.set('q', query)
  url.searchParams.set('kl', 'wt-wt')
  const headers = {
    'User-Agent': await browserUserAgent(),
    'Accept-Language': 'zh-CN,zh;q=0.9,en;q=0.8',
    Accept: 'text/html',
  }
  const response = await fetchImpl(url, { headers, signal })
  if (response.status !== 200) {
    void response.body?.cancel().catch(() => {}) // nobody reads it
    throw unavailable(
      REDIRECT_STATUS.includes(response.status)
        ? '搜索服务返回了意外重定向，请稍后再试。'
        : '网络搜索暂时不可用，请稍后再试。',
    )
  }
  const { bytes, truncated } = await readBoundedBody(response, BODY_MAX_BYTES, signal)
  if (truncated) throw unavailable('搜索服务返回内容过大，已停止读取。')
  return parseSearchHtml(Buffer.from(bytes).toString(), limit)
}

const browserUserAgent = async (): Promise<string> =>
  (await webPorts.browser?.userAgent().catch(() => undefined)) ?? USUAL_USER_AGENT

/** No hit is an answer; a page that shows neither hits nor that there are none is not. */
export function parseSearchHtml(html: string, limit: number): WebSearchResult[] {
  const elements = readElements(html)
  if (elements.some(isChallenge)) throw unavailable('网络搜索被搜索服务限流，请稍后再试。')
  const rows = elements.filter(isHit).map((hit) => {
    const inner = [...elementsOf(hit)]
    const link = inner.find((element) => element.tagName === 'a' && hasClass(element, 'result__a'))
    const snippet = inner.find((element) => hasClass(element, 'result__snippet'))
    return {
      title: link && textOf(link),
      url: link && resolveResultUrl(attributeOf(link, 'href') ?? ''),
      snippet: snippet && textOf(snippet),
    }
  })
  const results = normalizeSearchResults(rows, limit)
  const saysNothingFound = (element: Html.Element) =>
    hasClass(element, 'no-results') || hasClass(element, 'no-results__message')
  if (results.length || elements.some(saysNothingFound)) return results
  throw unavailable('搜索服务返回了无法识别的页面，请稍后再试。')
}

function readElements(html: string): Html.Element[] {
  try {
    return [...elementsOf(parsePage(html, MAX_ELEMENTS))]
  } catch {
    throw unavailable('搜索服务返回的页面结构过于复杂，已停止处理。')
  }
}

const hasClass = (element: Html.Element, name: string): boolean =>
  (attributeOf(element, 'class') ?? '').split(/\s+/).includes(name)

const isHit = (element: Html.Element): boolean =>
  hasClass(element, 'result') && !hasClass(element, 'result--ad')

const isChallenge = (element: Html.Element): boolean =>
  hasClass(element, 'anomaly-modal') ||
  hasClass(element, 'anomaly-modal__title') ||
  (element.tagName === 'form' &&
    (attributeOf(element, 'id') === 'challenge-form' ||
      (attributeOf(element, 'action') ?? '').includes('/anomaly.js')))

/** Links lead over the search site itself, which then sends on. */
export function resolveResultUrl(href: string): string | undefined {
  const address = normalizeResultUrl(href, SITE)
  if (!address) return undefined
  const { hostname, pathname, searchParams } = new URL(address)
  if (!/(?:^|\.)duckduckgo\.com$/.test(hostname)) return address
  return pathname === '/l/' ? normalizeResultUrl(searchParams.get('uddg')) : undefined
}
