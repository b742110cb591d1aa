import type { PageAnswer } from '../host.ts'
import type { DesktopSettings } from '../settings.ts'
import { unpack } from './packing.ts'
import { HOST_PATH, type RequestMessage } from './page-scripts.ts'
import type { Session } from './pipe.ts'
import type { PausedRequest } from './protocol.ts'
import type { ChromiumWindow } from './window.ts'

// No 'allow-popups': the engine itself refuses new windows, and still reports which one was wanted.
const SANDBOX = 'sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads'
const REFUSED: PageAnswer = { status: 403 }

/**
 * Answers everything that a page of the program can load. Nothing of it reaches a network: the private
 * origin and the media scheme exist only here, and every other document is refused.
 */
export class PrivateOrigin {
  readonly patterns: { urlPattern: string; resourceType?: string }[]
  #settings: DesktopSettings
  #windowOf: (frameId: string) => ChromiumWindow | undefined

  constructor(settings: DesktopSettings, windowOf: (frameId: string) => ChromiumWindow | undefined) {
    this.#settings = settings
    this.#windowOf = windowOf
    this.patterns = [
      { urlPattern: `${settings.origin}/*` },
      { urlPattern: `${settings.mediaScheme}:*` },
      { urlPattern: '*', resourceType: 'Document' },
    ]
  }

  async answer(browser: Session, paused: PausedRequest) {
    const { requestId, request, frameId } = paused
    const url = new URL(request.url)
    const isOwn = url.origin === this.#settings.origin
    if (!isOwn && url.protocol !== `${this.#settings.mediaScheme}:`) {
      // 'Aborted' leaves the page where it was; a window's first page comes from no network either.
      if (this.#windowOf(frameId))
        await browser.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      else await browser.send('Fetch.continueRequest', { requestId })
      return
    }
    const { status, headers, body } = await this.#find(url, isOwn, paused).catch((): PageAnswer => ({
      status: 500,
    }))
    const all = {
      'X-Content-Type-Options': 'nosniff',
      ...headers,
      ...(isOwn ? { 'Content-Security-Policy': `${this.#settings.contentPolicy}; ${SANDBOX}` } : {}),
    }
    await browser.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders: Object.entries(all).map(([name, value]) => ({ name, value })),
      body,
    })
  }

  async #find(url: URL, isOwn: boolean, { frameId, request }: PausedRequest): Promise<PageAnswer> {
    if (!isOwn) return this.#settings.source.media(url, request.method)
    if (!url.pathname.startsWith(HOST_PATH)) return this.#settings.source.page(url.pathname, request.method)
    const window = this.#windowOf(frameId)
    if (!window?.isOwnKey(request.headers['X-Host-Key'])) return REFUSED
    const task = url.pathname.slice(HOST_PATH.length)
    if (task === 'request') {
      const bytes = Buffer.concat((request.postDataEntries ?? []).map((entry) => entry.bytes))
      // The answer takes its own way, so that no request of the browser stays open while the program works.
      void window.takeRequest(unpack(bytes) as RequestMessage)
      return { status: 204 }
    }
    const body = window.collect(task)
    return body ? { status: 200, headers: { 'Cache-Control': 'no-store' }, body } : { status: 404 }
  }
}
