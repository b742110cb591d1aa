/*
 * Fetches a results page and has a worker thread read it. Status, size and the thread's answer are
 * checked in this order, and a refusal at any of them becomes a provider_unavailable error with
 * its own message.
 */
import { fetchPublicUrl } from '../../network/index.ts'
import { readBoundedBody } from '../pages/bounded-body.ts'
import { readInThread } from '../pages/page-thread.ts'
import { REDIRECT_STATUS } from '../pages/read-web-page.ts'
import { webPorts } from '../ports.ts'
import { type HitsAnswer, type HitsJob, SEARCH_SITE } from './read-hits.ts'
import type { WebSearchRequest, WebSearchResult } from './results.ts'
import { WebSearchError } from './search-error.ts'

const BODY_MAX_BYTES = 2 * 1024 * 1024
const USUAL_USER_AGENT =
  'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/156.0.0.0 Safari/537.36'

const unavailable = (message: string) => new WebSearchError('provider_unavailable', message)

/** Searches by a page that is made for browsers without scripts. */
export async function searchDuckDuckGo(
  { query, limit, signal }: WebSearchRequest,
  fetchImpl: typeof fetchPublicUrl = fetchPublicUrl,
): Promise<WebSearchResult[]> {
  const url = new URL('/html/', SEARCH_SITE)
  url.searchParams.set('q', query)
  url.searchParams.set('kl', 'wt-wt')
  const headers = {
    'User-Agent': await browserUserAgent(),
    'Accept-Language': 'zh-CN,zh;q=0.9,en;q=0.8',
    Accept: 'text/html',
  }
  const response = await fetchImpl(url, { headers, signal })
  // A redirect is a failure here too, and only gets another message.
  if (response.status !== 200) {
    void response.body?.cancel().catch(() => {}) // nobody reads it
    throw unavailable(
      REDIRECT_STATUS.includes(response.status)
        ? '搜索服务返回了意外重定向，请稍后再试。'
        : '网络搜索暂时不可用，请稍后再试。',
    )
  }
  const { bytes, truncated } = await readBoundedBody(response, BODY_MAX_BYTES, signal)
  // A page that was cut off could lack hits without showing it, so nothing of it is read.
  if (truncated) throw unavailable('搜索服务返回内容过大，已停止读取。')
  const job: HitsJob = { html: Buffer.from(bytes).toString(), limit }
  // Parsing up to two megabytes of HTML would hold up the main thread.
  const answer = await readInThread<HitsAnswer>('results-worker', job, signal)
  // The thread sends its refusal as data; the error is made on this side.
  if (!answer.ok) throw unavailable(answer.message)
  return answer.results
}

/**
 * The fixed text is used without a browser and also when the browser fails to answer, for which
 * the rejection has to become undefined first.
 */
const browserUserAgent = async (): Promise<string> =>
  (await webPorts.browser?.userAgent().catch(() => undefined)) ?? USUAL_USER_AGENT
