import type { PausedRequest, Session } from '../browser/index.ts'
import type { PageAnswer } from '../host.ts'
import { HOST_PATH } from '../page/index.ts'
import type { DesktopSettings } from '../settings.ts'
import type { ChromiumWindow } from './window.ts'

// No 'allow-popups': the engine itself refuses new windows, and still reports which one was wanted.
const SANDBOX = 'sandbox allow-scripts allow-same-origin allow-forms allow-modals'
const REFUSED: PageAnswer = { status: 403 }
const UNCACHED = { 'Cache-Control': 'no-store' }

/** A page with nothing on it, in which a message box can stand before there is any other window. */
export const EMPTY_PAGE = `${HOST_PATH}empty`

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
    if (url.pathname === EMPTY_PAGE) return this.#emptyPage()
    const window = this.#windowOf(frameId)
    if (!window?.isOwnKey(request.headers['X-Host-Key'])) return REFUSED
    const [task, name = ''] = url.pathname.slice(HOST_PATH.length).split('/')
    if (task === 'collect') {
      const part = window.page.nextPart(name)
      return part ? { status: part.isLast ? 200 : 206, headers: UNCACHED, body: part.bytes } : { status: 404 }
    }
    if (task === 'forget') {
      window.page.forget(Number(name))
      return { status: 204 }
    }
    // The answer takes its own way, so that no request of the browser stays open while the program works.
    const bytes = (request.postDataEntries ?? []).map((entry) => entry.bytes)
    const message = window.page.takePart(Number(name), bytes, task === 'last')
    if (message) void window.answer(message)
    return { status: 204 }
  }

  #emptyPage(): PageAnswer {
    const page = `<!doctype html><meta name="color-scheme" content="light dark"><title>${this.#settings.name}</title>`
    return { status: 200, headers: { 'Content-Type': 'text/html; charset=utf-8' }, body: Buffer.from(page) }
  }
}
