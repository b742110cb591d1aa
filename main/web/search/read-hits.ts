/*
 * Reads the hits out of the HTML of a results page. parseSearchHtml lists the elements once, looks
 * for a challenge, makes a row of each hit and leaves checking and limiting to
 * normalizeSearchResults. Foreseen failures come back as a value with a message, so that the
 * worker thread can post them like any other answer.
 */
import type { DefaultTreeAdapterTypes as Html } from 'parse5'
import { attributeOf, elementsOf, parsePage, textOf, TooComplexPageError } from '../html.ts'
import { normalizeResultUrl, normalizeSearchResults, type WebSearchResult } from './results.ts'

export const SEARCH_SITE = 'https://html.duckduckgo.com'
const MAX_ELEMENTS = 20_000

export interface HitsJob {
  html: string
  limit: number
}

export type HitsAnswer = { ok: true; results: WebSearchResult[] } | { ok: false; message: string }

/** No hit is an answer; a page that shows neither hits nor that there are none is not. */
export function parseSearchHtml({ html, limit }: HitsJob): HitsAnswer {
  const elements = readElements(html)
  if (!elements) return refuse('搜索服务返回的页面结构过于复杂，已停止处理。')
  // Comes before the hits, so a page with a challenge is refused even when it shows some.
  if (elements.some(isChallenge)) return refuse('网络搜索被搜索服务限流，请稍后再试。')
  const rows = elements.filter(isHit).map((hit) => {
    const inner = [...elementsOf(hit)]
    // Without this link title and address stay undefined, and normalizeSearchResults drops the
    // row.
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
  // Without this a changed layout would look like a search that has found nothing.
  return results.length || elements.some(saysNothingFound)
    ? { ok: true, results }
    : refuse('搜索服务返回了无法识别的页面，请稍后再试。')
}

const refuse = (message: string): HitsAnswer => ({ ok: false, message })

function readElements(html: string): Html.Element[] | null {
  try {
    return [...elementsOf(parsePage(html, MAX_ELEMENTS))]
  } catch (error) {
    if (error instanceof TooComplexPageError) return null
    throw error
  }
}

/**
 * Compares whole names, so "result__a" doesn't count as "result".
 */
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
  const address = normalizeResultUrl(href, SEARCH_SITE)
  if (!address) return undefined
  const { hostname, pathname, searchParams } = new URL(address)
  // The dot or the start in front keeps a host like "notduckduckgo.com" among the foreign
  // addresses, which are returned as they are.
  if (!/(?:^|\.)duckduckgo\.com$/.test(hostname)) return address
  return pathname === '/l/' ? normalizeResultUrl(searchParams.get('uddg')) : undefined
}
