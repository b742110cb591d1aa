import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import type { RemoteObject, Session } from '../browser/index.ts'
import type { HostWindow, RequestListener, Stop, WindowRequest } from '../host.ts'
import { Listeners } from '../listeners.ts'
import {
  bridgeScriptFor,
  ISOLATED_WORLD,
  isolatedScript,
  LoadedPage,
  type PageNews,
  type RequestMessage,
  unpack,
} from '../page/index.ts'
import type { DesktopSettings } from '../settings.ts'
import { Comebacks } from './comebacks.ts'
import { center, grow, raise, resize, type Target, zoom } from './frame.ts'
import { LeaveQuestion } from './leave-question.ts'

const ASK_AGAIN_MS = 20

/** A window of the program. It outlives its page and its browser, and ends only when it is closed. */
export class ChromiumWindow implements HostWindow {
  readonly id = randomUUID()
  readonly painted: Promise<void>
  /** The small window of a message box, which the program never sees. */
  readonly isBox: boolean
  isClosed = false
  target: Target | undefined
  page = new LoadedPage()
  readonly #settings: DesktopSettings
  readonly #wanted: WindowRequest
  readonly #left: () => void
  readonly #key = randomUUID()
  readonly #closed = new Listeners<[]>()
  readonly #focusChanged = new Listeners<[boolean]>()
  readonly #shortcut = new Listeners<[string]>()
  readonly #outsideLink = new Listeners<[string]>()
  readonly #comebacks = new Comebacks()
  readonly #gone: Promise<void>
  /** Where the page is now, with its fragment: a page that was lost comes back here. */
  #address: string
  #isFocused = false
  #isAsking = false
  #zoom = 1
  #tellPainted = () => {}
  #answer: RequestListener
  #takeAnswer: (answer: RequestListener) => void = () => {}

  /** `left` is called once, when the window is gone for good. */
  constructor(settings: DesktopSettings, wanted: WindowRequest, isBox: boolean, left: () => void) {
    this.#settings = settings
    this.#wanted = wanted
    this.isBox = isBox
    this.#left = left
    this.#address = settings.origin + wanted.path
    this.painted = new Promise((resolve) => {
      this.#tellPainted = resolve
    })
    this.#gone = new Promise((resolve) => {
      this.#closed.add(resolve)
    })
    // A page may ask before the program has said who answers.
    const answering = new Promise<RequestListener>((resolve) => {
      this.#takeAnswer = resolve
    })
    this.#answer = async (request) => (await answering)(request)
  }

  get isFocused(): boolean {
    return this.#isFocused
  }

  get zoomFactor(): number {
    return this.#zoom
  }

  onRequest(answer: RequestListener) {
    this.#answer = answer
    this.#takeAnswer(answer)
  }

  push(channel: string, payload: unknown) {
    this.page.send({ push: channel, payload })
  }

  onPageGone(listener: () => void): Stop {
    return this.page.gone.add(listener)
  }

  onClosed(listener: () => void): Stop {
    return this.#closed.add(listener)
  }

  onFocusChange(listener: (isFocused: boolean) => void): Stop {
    return this.#focusChanged.add(listener)
  }

  onShortcut(listener: (chord: string) => void): Stop {
    return this.#shortcut.add(listener)
  }

  onOutsideLink(listener: (url: string) => void): Stop {
    return this.#outsideLink.add(listener)
  }

  async bringToFront() {
    await this.#inBrowser(raise)
  }

  async reload() {
    await this.#inBrowser(({ session }) => session.send('Page.reload'))
  }

  async clearPageCache() {
    await this.#inBrowser(({ session }) => session.send('Network.clearBrowserCache'))
  }

  async zoom(factor: number) {
    await this.#inBrowser((target) => zoom(target, this.#zoom, factor))
    this.#zoom = factor
  }

  async close() {
    const { target } = this
    if (!target) return this.leave()
    await target.browser.send('Target.closeTarget', { targetId: target.id }).then(
      () => this.#gone,
      () => {}, // it is closed already, or its browser is gone
    )
  }

  /** Shows the window's page in `target`, at the address where the window was last. */
  async open(target: Target) {
    this.target = target
    this.#watchPage(target)
    this.#watchNavigation(target)
    await this.#inBrowser(() => this.#load(target))
  }

  /** The browser was lost under the window; `open` brings it back. */
  lose() {
    this.target = undefined
    this.#leavePage()
    this.#changeFocus(false)
  }

  /** The window is no more. */
  leave() {
    if (this.isClosed) return
    this.isClosed = true
    this.lose()
    this.#closed.call()
    this.#left()
  }

  /** The author wants to go where the program does not lead. */
  leadOutside(url: string) {
    if (!this.#isOwn(url)) this.#outsideLink.call(url)
  }

  /** Whether a message that came as an intercepted request was sent by this window's isolated world. */
  isOwnKey(key: string | undefined): boolean {
    return key === this.#key && this.page.isReached
  }

  async answer({ id, channel, args }: RequestMessage) {
    const { page } = this
    try {
      page.send({ id, value: await this.#answer({ channel, args, url: this.#address }) })
    } catch (error) {
      page.send({ id, error: error instanceof Error ? error.message : String(error) })
    }
  }

  /**
   * Evaluates in the page's isolated world. It starts anew in the next page when this one goes away
   * meanwhile, and answers undefined when the window does.
   */
  async inPage<Answer>(expression: string): Promise<Answer | undefined> {
    return this.#evaluate(expression, (session, { value }) => value as Answer, true)
  }

  /** The real paths of the files that an expression evaluates to. */
  async pathsInPage(expression: string): Promise<string[]> {
    const readPaths = async (session: Session, { objectId = '' }: RemoteObject) => {
      const { result } = await session.send('Runtime.getProperties', { objectId, ownProperties: true })
      const files = result.flatMap(({ name, value }) => (/^\d+$/.test(name) ? [value?.objectId ?? ''] : []))
      return Promise.all(files.map((file) => session.send('DOM.getFileInfo', { objectId: file })))
    }
    return ((await this.#evaluate(expression, readPaths, false)) ?? []).map(({ path }) => path)
  }

  async #evaluate<Answer>(...asked: Parameters<typeof LoadedPage.prototype.evaluate<Answer>>) {
    while (!this.isClosed) {
      await Promise.race([this.page.reached, this.#gone])
      const outcome = await Promise.race([this.page.evaluate(...asked), this.#gone])
      if (outcome) return outcome.answer
      // A browser that has ended refuses at once; asking again at once would let nobody hear that it has.
      await sleep(ASK_AGAIN_MS)
    }
    return undefined
  }

  async #load(target: Target) {
    const { session } = target
    const { origin, bridgeScript, headless } = this.#settings
    const { size, smallest, shortcuts = [], mayClose } = this.#wanted
    const placed = headless ? resize(target, size) : center(target, size)
    placed.catch(() => {}) // heard below, unless the window closes before that
    const settings = {
      origin,
      key: this.#key,
      shortcuts,
      isMac: process.platform === 'darwin',
      smallest,
      asksBeforeClose: mayClose !== undefined,
    }
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Inspector.enable'),
      session.send('Runtime.addBinding', { name: 'toHost', executionContextName: ISOLATED_WORLD }),
      // The bridge comes first: it must be listening when the isolated world hands over its port.
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: bridgeScriptFor(origin, bridgeScript),
      }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: isolatedScript(settings),
        worldName: ISOLATED_WORLD,
      }),
      session.send('Runtime.runIfWaitingForDebugger'),
    ])
    await Promise.all([session.send('Page.navigate', { url: this.#address }), placed])
    if (this.#zoom !== 1) await zoom(target, 1, this.#zoom)
  }

  #watchPage({ id, session }: Target) {
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const isOurs = context.name === ISOLATED_WORLD && context.origin === this.#settings.origin
      if (!isOurs || context.auxData?.frameId !== id) return
      this.page.reach(session, context)
      // A page gets no say in its closing before its user has touched it; this counts as the touch.
      session.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {})
    })
    session.on('Runtime.executionContextsCleared', () => this.#leavePage())
    session.on('Runtime.bindingCalled', ({ executionContextId, payload }) => {
      // Any other context is not the top frame of our own origin.
      if (this.page.isContext(executionContextId)) this.#hear(unpack(payload))
    })
    session.on('Inspector.targetCrashed', () => {
      this.#leavePage()
      if (this.#comebacks.mayTry()) session.send('Page.navigate', { url: this.#address }).catch(() => {})
    })
  }

  #watchNavigation({ id, session }: Target) {
    const question = new LeaveQuestion()
    session.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
      if (frameId !== id) return
      question.navigationRequested()
      this.leadOutside(url)
    })
    session.on('Page.frameStartedNavigating', ({ frameId }) => {
      if (frameId === id) question.navigationStarted()
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== id) return
      question.navigationEnded()
      this.#remember(frame.url + (frame.urlFragment ?? ''))
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === id) this.#remember(url)
    })
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === id) question.navigationEnded()
    })
    session.on('Page.domContentEventFired', () => {
      // No way back to the page on which the window started.
      session.send('Page.resetNavigationHistory').catch(() => {})
    })
    session.on('Page.windowOpen', ({ url }) => this.leadOutside(url))
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      const isClosing = type === 'beforeunload' && question.isAboutClosing()
      const accept = type === 'beforeunload' && !isClosing
      const answered = session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {})
      // Until the browser has its answer, the page can neither be reloaded nor closed.
      if (isClosing) void answered.then(() => this.#askToClose())
    })
  }

  async #askToClose() {
    if (this.#isAsking) return
    this.#isAsking = true
    try {
      if (await this.#wanted.mayClose?.()) await this.close()
    } finally {
      this.#isAsking = false
    }
  }

  #hear(message: unknown) {
    const told = message as RequestMessage | { news: Partial<PageNews> }
    if (!('news' in told)) return void this.answer(told)
    const { painted, focus, shortcut, outside, tooSmall } = told.news
    if (painted) this.#tellPainted()
    if (focus !== undefined) this.#changeFocus(focus)
    if (shortcut !== undefined) this.#shortcut.call(shortcut)
    if (outside !== undefined) this.leadOutside(outside)
    if (tooSmall) this.#inBrowser((target) => grow(target, this.#wanted.smallest)).catch(() => {})
  }

  #changeFocus(isFocused: boolean) {
    if (isFocused === this.#isFocused) return
    this.#isFocused = isFocused
    this.#focusChanged.call(isFocused)
  }

  #remember(url: string) {
    if (this.#isOwn(url)) this.#address = url
  }

  #isOwn(url: string): boolean {
    return URL.canParse(url) && new URL(url).origin === this.#settings.origin
  }

  #leavePage() {
    const { page } = this
    if (!page.isReached) return
    this.page = new LoadedPage()
    page.leave()
  }

  /** A window that is gone, or is just coming back, has nothing to do. */
  async #inBrowser(act: (target: Target) => Promise<unknown>) {
    const { target } = this
    if (!target) return
    try {
      await act(target)
    } catch (error) {
      if (this.target === target && !target.browser.isClosed) throw error
    }
  }
}
