import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { type PausedRequest, type RunningBrowser, type Session, startBrowser } from '../browser/index.ts'
import { inFreshContext } from '../fresh-context.ts'
import type { HiddenPage, HiddenPageRequest } from '../host.ts'
import type { DesktopSettings } from '../settings.ts'
import { ChromiumHiddenPage } from './hidden-page.ts'

/** How long it waits for another page: it starts in half a second and takes the memory of a window. */
const IDLE_MS = 60_000

/**
 * A second browser, for pages of the open web. It shares nothing with the one behind the author's windows, so whatever a
 * page does to it, they stay.
 */
export class HiddenBrowser {
  readonly #name: string
  readonly #locale: string
  readonly #folder: string
  #browser: Promise<RunningBrowser> | undefined
  #page: Promise<ChromiumHiddenPage> | undefined
  #idle: NodeJS.Timeout | undefined
  #isCleared = false
  /** Resolves when the last one has gone with its folder. */
  #closing: Promise<void> = Promise.resolve()

  constructor({ name, dataFolder }: Pick<DesktopSettings, 'name' | 'dataFolder'>, locale: string) {
    this.#name = name
    this.#locale = locale
    this.#folder = join(dataFolder, 'hidden')
  }

  /** Removes what a killed program has left. Before the first window no other program may be using the folder. */
  clearOnce() {
    if (this.#isCleared) return
    this.#isCleared = true
    if (!this.#browser) this.#closing = this.#clear()
  }

  async open(wanted: HiddenPageRequest): Promise<HiddenPage> {
    if (this.#page) throw new Error('Another hidden page is open')
    clearTimeout(this.#idle)
    const opening: Promise<ChromiumHiddenPage> = this.#running().then(({ pipe, ended }) =>
      ChromiumHiddenPage.open(pipe, { ...wanted, browserEnded: ended, left: () => this.#left(opening) }),
    )
    this.#page = opening
    opening.catch(() => this.#left(opening))
    return opening
  }

  async close() {
    clearTimeout(this.#idle)
    const browser = this.#browser
    this.#browser = undefined
    this.#page = undefined
    if (browser) this.#closing = this.#end(browser)
    await this.#closing
  }

  async #end(browser: Promise<RunningBrowser>) {
    await browser.then((running) => running.close()).catch(() => {}) // it never came up, as whoever wanted a page was told
    await this.#clear()
  }

  #left(page: Promise<ChromiumHiddenPage>) {
    if (this.#page !== page) return
    this.#page = undefined
    this.#idle = inFreshContext(() => setTimeout(() => void this.close(), IDLE_MS)).unref()
  }

  async #clear() {
    // A browser that is just ending may still write into it; then the next start clears it.
    await rm(this.#folder, { recursive: true, force: true, maxRetries: 5 }).catch(() => {})
  }

  /** One that was killed lets go of its pipe before it is gone, and of its folder after that. */
  async #running(): Promise<RunningBrowser> {
    const known = await this.#browser?.catch(() => undefined)
    if (known && !known.pipe.isClosed) return known
    await known?.ended
    return (this.#browser = this.#start())
  }

  async #start(): Promise<RunningBrowser> {
    await this.#closing
    await this.#clear()
    const settings = {
      name: this.#name,
      profile: this.#folder,
      locale: this.#locale,
      headless: true,
      devtoolsPort: undefined,
      firstPage: 'about:blank',
      mayUseProxies: true,
    }
    return startBrowser(settings, (pipe) => {
      const root = pipe.session()
      root.on('Fetch.requestPaused', (paused) => void this.#judge(root, paused))
      const patterns = [
        { urlPattern: '*' },
        { urlPattern: '*', resourceType: 'Document', requestStage: 'Response' as const },
      ]
      return [root.send('Fetch.enable', { patterns })]
    })
  }

  async #judge(root: Session, paused: PausedRequest) {
    const { requestId } = paused
    const page = await this.#page?.catch(() => undefined)
    const mayPass = (await page?.judge(paused)) ?? false
    const answer = mayPass
      ? root.send('Fetch.continueRequest', { requestId })
      : root.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
    await answer.catch(() => {}) // nobody waits for it any longer
  }
}
