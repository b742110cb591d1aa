import { setTimeout as pause } from 'node:timers/promises'
import type { HiddenPage, HiddenPageLoad } from '../../../desktop/index.ts'
import {
  assertPublicHttpUrl,
  findPolicyError,
  type LookupAll,
  untilAborted,
  WebAccessPolicyError,
  WebFetchError,
  type WebRefusal,
} from '../../network/index.ts'
import type { PageDeadline } from '../pages/deadline.ts'
import { mapPolicyError } from '../pages/failures.ts'
import { AcquisitionLimiter, publicWebLimiter } from '../pages/limiter.ts'
import { webPorts } from '../ports.ts'
import { openBrowserProxy } from './proxy.ts'
import { type BrowserSnapshot, snapshotScript } from './snapshot.ts'

interface BrowserDocument {
  url: string
  html: string
}

const browserLimiter = new AcquisitionLimiter({ global: 1, intervalMs: 0 })

const MAX_REQUESTS = 80
const MAX_NAVIGATIONS = 10
const MAX_TRANSFER_BYTES = 32 * 1024 * 1024
/** No text needs them, and they are most of what a page loads. */
const LEFT_OUT = new Set(['image', 'font', 'media', 'websocket', 'ping'])

/** What doesn't change for that long is taken as finished. */
const STILL_MS = 500
const LOOK_EVERY_MS = 100
/** So long a script may take to write what a page has to say. */
const LATE_MS = 5000
/** So long before the end, what is there has to do: some pages never finish. */
const LAST_CALL_MS = 4000
/** A page that has nothing to read by then has none. */
const GIVE_UP_MS = 2000
/** A browser that has not closed a page by then would hold up every one after it. */
const CLOSE_LIMIT_MS = 2000

/** One page at a time: each takes the memory of a window. The deadline stands still until it is this one's turn. */
export async function renderBrowserDocument(
  address: string,
  deadline: PageDeadline,
  lookupAll?: LookupAll,
): Promise<BrowserDocument> {
  const url = assertPublicHttpUrl(address)
  if (!webPorts.browser) throw new WebFetchError('parse', 'noBrowser')
  deadline.pause()
  const release = await browserLimiter.acquire(url.hostname, deadline.signal).finally(() => deadline.resume())
  const reading = readBrowserDocument(url, deadline, lookupAll)
  void reading.catch(() => {}).then(release)
  return untilAborted(reading, deadline.signal)
}

async function readBrowserDocument(
  url: URL,
  deadline: PageDeadline,
  lookupAll: LookupAll | undefined,
): Promise<BrowserDocument> {
  const failure = new AbortController()
  const signal = AbortSignal.any([deadline.signal, failure.signal])
  const tooMuch = (refusal: WebRefusal) => failure.abort(new WebFetchError('too-large', refusal))
  let bytes = 0
  const proxy = await openBrowserProxy({
    signal,
    lookupAll,
    onBytes(count) {
      bytes += count
      if (bytes > MAX_TRANSFER_BYTES) tooMuch('tooLarge')
    },
  })
  let host = url.hostname
  const mayLoad = createRequestFilter(deadline, signal, failure, (hostname) => {
    host = hostname
  })
  /** The browser's own page about a failure says less than the proxy knows. */
  const failed = () =>
    mapPolicyError(findPolicyError(proxy.failureOf(host))) ?? new WebFetchError('network', 'networkFailed')
  const opening = webPorts.browser!.openHiddenPage({ proxy: `127.0.0.1:${proxy.port}`, mayLoad })
  try {
    const page = await untilAborted(opening, signal)
    return await untilAborted(visit(page, url, failed, deadline, signal), signal)
  } catch (error) {
    throw failure.signal.aborted ? failure.signal.reason : error
  } finally {
    failure.abort(new WebFetchError('aborted', 'stopped')) // nothing more is asked for
    const closing = opening.then((page) => page.close()).catch(() => {}) // it never opened, as was told above
    const isClosed = closing.then(() => true)
    if (!(await Promise.race([isClosed, pause(CLOSE_LIMIT_MS, false, { ref: false })])))
      await webPorts.browser?.closeHiddenPages()
    await proxy.close()
  }
}

/** Only documents wait for their turn on a site: a page may have dozens of scripts. */
function createRequestFilter(
  deadline: PageDeadline,
  signal: AbortSignal,
  failure: AbortController,
  onPage: (hostname: string) => void,
) {
  let requests = 0
  let navigations = 0
  return async ({ url, type, isPage, answered }: HiddenPageLoad): Promise<boolean> => {
    try {
      const { hostname } = assertPublicHttpUrl(url)
      if (signal.aborted || LEFT_OUT.has(type)) return false
      if (++requests > MAX_REQUESTS || (isPage && ++navigations > MAX_NAVIGATIONS))
        throw new WebFetchError('too-large', 'tooManyRequests')
      if (isPage) onPage(hostname)
      if (type !== 'document') return true
      if (isPage) deadline.pause()
      const release = await publicWebLimiter
        .acquire(hostname, signal)
        .finally(() => isPage && deadline.resume())
      void answered.then(release)
      return !signal.aborted
    } catch (error) {
      if (error instanceof WebAccessPolicyError && isPage)
        failure.abort(new WebFetchError('blocked-url', 'privatePart'))
      else if (error instanceof WebFetchError) failure.abort(error)
      return false
    }
  }
}

async function visit(
  page: HiddenPage,
  url: URL,
  failed: () => unknown,
  deadline: PageDeadline,
  signal: AbortSignal,
): Promise<BrowserDocument> {
  await page.visit(url.href).catch(() => {
    throw failed()
  })
  const atFirst = deadline.remaining()
  let isStopped = false
  for (;;) {
    signal.throwIfAborted()
    const isLastCall = deadline.remaining() < LAST_CALL_MS
    if (isLastCall && !isStopped) {
      isStopped = true
      await page.evaluate('window.stop()')
    }
    const script = snapshotScript({ isLastCall, isQuiet: page.isQuiet })
    const seen = (await page.evaluate(script)) as BrowserSnapshot | undefined
    if (seen && 'failed' in seen) throw failed()
    if (seen && 'tooLarge' in seen) throw new WebFetchError('too-large', 'tooLarge')
    const mayComeLate = !isLastCall && atFirst - deadline.remaining() < LATE_MS
    if (seen && 'html' in seen && !(seen.isThin && mayComeLate)) {
      const { status = 200 } = page
      if (status >= 400) throw new WebFetchError('status', 'status', status)
      return seen
    }
    if (deadline.remaining() < GIVE_UP_MS) throw new WebFetchError('parse', 'noTextRendered')
    await pause(seen ? STILL_MS : LOOK_EVERY_MS, undefined, { signal })
  }
}
