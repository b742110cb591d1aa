import type { Response } from 'undici'
import type { Language } from '../../../shared/text/index.ts'
import {
  assertPublicHttpUrl,
  fetchPublicUrl,
  PUBLIC_URL_MAX_CHARS,
  untilAborted,
  WebFetchError,
} from '../../network/index.ts'
import { readBoundedBody } from './bounded-body.ts'
import { createPageDeadline, type PageDeadline } from './deadline.ts'
import type { CharsetFallback } from './decode-page.ts'
import { mapPolicyError, toFetchError } from './failures.ts'
import { publicWebLimiter } from './limiter.ts'
import { classifyMediaType } from './media-type.ts'
import type { PageJob, PageText } from './page-text.ts'
import { readPageInThread } from './page-thread.ts'

export const WEB_FETCH_TIMEOUT_MS = 20_000
/** A browser needs longer: it waits until nothing changes any more. */
const BROWSER_TIMEOUT_MS = 30_000
const MAX_REDIRECTS = 8
const MAX_BODY_BYTES = 4 * 1024 * 1024
/** Below that, a page with scripts may only say that it loads. */
const THIN_PAGE = 200
/** Whoever wants us to wait longer is not waited for. */
const LONGEST_RETRY_MS = 30_000
const LONGEST_DEFERRAL_MS = 60_000
const USUAL_RETRY_MS = 2000

const HEADERS = {
  'User-Agent': 'Larkspindle/1.0',
  Accept: 'text/html,application/xhtml+xml,text/plain,application/json,application/xml;q=0.9',
}
export const REDIRECT_STATUS: readonly number[] = [301, 302, 303, 307, 308]
/** Often meant for programs alone. */
const STATUS_FOR_BROWSERS: readonly (number | undefined)[] = [403, 408, 500, 502, 503, 504]

export interface ReadWebPageResult {
  /** Where it was found in the end. */
  url: string
  title: string
  text: string
  totalChars: number
  /** The page says more than was read. */
  sourceTruncated: boolean
  extractionMethod: PageText['extractionMethod']
  charsetFallback: CharsetFallback | null
}

export type ReadingStage = 'queued' | 'fetching' | 'retrying' | 'browser'
/** What a browser shows once scripts have written it. */
export type RenderPage = (address: string, deadline: PageDeadline) => Promise<{ url: string; html: string }>

export interface ReadWebPageOptions {
  /** Of pages that don't say it themselves. */
  language: Language
  timeoutMs?: number
  signal?: AbortSignal
  /** Asks the hidden browser at once. */
  useBrowser?: boolean
  /** Also says how long nothing will happen. */
  onProgress?: (stage: ReadingStage, waitMs?: number) => void
  fetchPublicImpl?: typeof fetchPublicUrl
  renderBrowserImpl?: RenderPage
}

const renderInHiddenBrowser: RenderPage = async (address, deadline) =>
  (await import('../browser/index.ts')).renderBrowserDocument(address, deadline)

/**
 * Reads one page of the open web. What a plain request can't read, the hidden browser may: pages that scripts write, that
 * want a cookie, or that refuse programs.
 */
export async function readWebPage(address: string, options: ReadWebPageOptions): Promise<ReadWebPageResult> {
  const { timeoutMs = WEB_FETCH_TIMEOUT_MS, onProgress } = options
  const render = () =>
    withDeadline(options, Math.max(timeoutMs, BROWSER_TIMEOUT_MS), (deadline) =>
      readRendered(address, deadline, options),
    )
  if (options.useBrowser) return render()
  let plain: PlainPage
  try {
    plain = await withDeadline(options, timeoutMs, (deadline) => readPlain(address, deadline, options))
  } catch (error) {
    if (!mayBrowserRead(error as WebFetchError)) throw error
    onProgress?.('browser')
    return render()
  }
  if (!plain.hasScripts || plain.page.text.length >= THIN_PAGE) return plain.page
  onProgress?.('browser')
  const rendered = await render().catch((error: unknown) => {
    if ((error as WebFetchError).code === 'aborted') throw error
    return plain.page
  })
  return rendered.text.length > plain.page.text.length ? rendered : plain.page
}

async function withDeadline<Answer>(
  { signal }: ReadWebPageOptions,
  timeoutMs: number,
  read: (deadline: PageDeadline) => Promise<Answer>,
): Promise<Answer> {
  const deadline = createPageDeadline(signal, timeoutMs)
  try {
    return await read(deadline)
  } catch (error) {
    throw toFetchError(error, deadline)
  } finally {
    deadline.dispose()
  }
}

/** It wants to be left alone for longer than anybody waits; that goes for browsers, too. */
class ClosedSiteError extends WebFetchError {}

const mayBrowserRead = (error: WebFetchError): boolean => {
  const { code, status, refusal } = error
  return (
    code === 'network' ||
    code === 'parse' ||
    (code === 'redirect' && refusal === 'redirects') ||
    (code === 'status' && STATUS_FOR_BROWSERS.includes(status) && !(error instanceof ClosedSiteError))
  )
}

async function readRendered(
  address: string,
  deadline: PageDeadline,
  { renderBrowserImpl = renderInHiddenBrowser, language }: ReadWebPageOptions,
): Promise<ReadWebPageResult> {
  const asked = toPolicyUrl(address).href
  const { url: shown, html: source } = await renderBrowserImpl(asked, deadline)
  // A script may write as much into the address as it likes.
  const url = shown.length > PUBLIC_URL_MAX_CHARS ? asked : shown
  const media = { kind: 'html', charset: null } as const
  return resultOf(url, await extractPage({ source, media, url, language }, deadline.signal))
}

async function extractPage(job: PageJob, signal: AbortSignal): Promise<PageText> {
  const answer = await readPageInThread(job, signal)
  if (answer.ok) return answer.page
  throw new WebFetchError(answer.code, answer.refusal)
}

interface PlainPage {
  page: ReadWebPageResult
  hasScripts: boolean
}

const resultOf = (
  url: string,
  { title, text, truncated, extractionMethod, charsetFallback }: PageText,
  isCut = false,
): ReadWebPageResult => ({
  url,
  title,
  text,
  totalChars: text.length,
  sourceTruncated: truncated || isCut,
  extractionMethod,
  charsetFallback,
})

/** A redirect, or that the same address is to be asked once more. */
type Next = { url: URL } | { retryAfterMs: number }

async function readPlain(
  address: string,
  deadline: PageDeadline,
  options: ReadWebPageOptions,
): Promise<PlainPage> {
  const { onProgress } = options
  let url = toPolicyUrl(address)
  let mayRetry = true
  const seen = new Set([url.href])
  while (seen.size <= MAX_REDIRECTS + 1) {
    onProgress?.('queued')
    deadline.pause()
    const release = await publicWebLimiter
      .acquire(url.hostname, deadline.signal)
      .finally(() => deadline.resume())
    try {
      onProgress?.('fetching')
      const found = await readAnswer(url, mayRetry, deadline, options)
      if ('page' in found) return found
      if ('retryAfterMs' in found) {
        mayRetry = false
        onProgress?.('retrying', found.retryAfterMs)
        continue
      }
      url = found.url
    } finally {
      release()
    }
    // Without its cookie, a site that sends back to where one came from would do so for ever.
    if (seen.has(url.href)) break
    seen.add(url.href)
  }
  throw new WebFetchError('redirect', 'redirects')
}

async function readAnswer(
  url: URL,
  mayRetry: boolean,
  deadline: PageDeadline,
  { fetchPublicImpl = fetchPublicUrl, language }: ReadWebPageOptions,
): Promise<PlainPage | Next> {
  const { signal } = deadline
  let response: Response | undefined
  try {
    response = await fetchPublicImpl(url, { headers: HEADERS, signal })
    if (REDIRECT_STATUS.includes(response.status))
      return { url: toRedirectTarget(response.headers.get('location'), url) }
    if (response.status !== 200) return retryOf(response, url, mayRetry)
    const media = classifyMediaType(response.headers.get('content-type'))
    if (media.kind === 'binary-denied') throw new WebFetchError('unsupported-binary', 'unsupportedType')
    if (Number(response.headers.get('content-length')) > MAX_BODY_BYTES)
      throw new WebFetchError('too-large', 'tooLarge')
    const { bytes, truncated } = await readBoundedBody(response, MAX_BODY_BYTES, signal)
    const text = await extractPage({ source: bytes, media, url: url.href, language }, signal)
    return { page: resultOf(url.href, text, truncated), hasScripts: text.hasScripts }
  } catch (error) {
    const failure = toFetchError(error, deadline)
    if (mayRetry && failure.code === 'network') return { retryAfterMs: 0 }
    throw failure
  } finally {
    if (response?.body && !response.bodyUsed && !response.body.locked)
      await untilAborted(response.body.cancel(), signal).catch(() => {}) // nobody reads it
  }
}

/** Of an answer that is no page: whether to ask once more. */
function retryOf({ status, headers }: Response, url: URL, mayRetry: boolean): Next {
  const retryAfterMs = retryAfter(headers.get('retry-after')) || (status === 429 ? USUAL_RETRY_MS : 0)
  if (retryAfterMs) publicWebLimiter.defer(url.hostname, Math.min(retryAfterMs, LONGEST_DEFERRAL_MS))
  const isPassing = status === 429 || status >= 500
  const isClosed = retryAfterMs > LONGEST_RETRY_MS
  if (isPassing && mayRetry && !isClosed) return { retryAfterMs }
  throw new (isClosed ? ClosedSiteError : WebFetchError)('status', 'status', status)
}

/** In seconds, or as a date. */
function retryAfter(header: string | null): number {
  const text = header?.trim() ?? ''
  const ms = /^\d+$/.test(text) ? Number(text) * 1000 : Date.parse(text) - Date.now()
  return ms > 0 ? ms : 0
}

function toRedirectTarget(location: string | null, current: URL): URL {
  if (!location) throw new WebFetchError('redirect', 'redirectNowhere')
  // Servers write letters as they are, and headers come byte by byte.
  const next = Buffer.from(location, 'latin1').toString()
  if (!URL.canParse(next, current)) throw new WebFetchError('redirect', 'redirectInvalid')
  const target = new URL(next, current)
  target.hash ||= current.hash
  return toPolicyUrl(target)
}

function toPolicyUrl(address: string | URL): URL {
  try {
    return assertPublicHttpUrl(address)
  } catch (error) {
    throw mapPolicyError(error)
  }
}
