import { randomUUID } from 'node:crypto'
import type { HostWindow, PageRequest, RequestListener, Stop, WindowRequest } from '../host.ts'
import { Listeners } from '../listeners.ts'
import { join, pack, unpack } from './packing.ts'
import {
  bridgeScriptFor,
  ISOLATED_WORLD,
  isolatedScript,
  LARGE,
  type PageNews,
  type RequestMessage,
  type ToPage,
} from './page-scripts.ts'
import type { Session } from './pipe.ts'

/** The browser's side of a window. A window that survives its browser gets a new one. */
export interface Target {
  id: string
  sessionId: string
  session: Session
  browser: Session
}

/** One document that is loaded, or about to be. */
class LoadedPage {
  readonly gone = new Listeners<[]>()
  /** Set while the page can be reached. */
  context: { id: number; uniqueId: string } | undefined
  /** Large messages that the page was told to collect. */
  readonly held = new Map<string, Uint8Array>()
}

export class ChromiumWindow implements HostWindow {
  readonly id = randomUUID()
  readonly painted: Promise<void>
  readonly #key = randomUUID()
  readonly #origin: string
  readonly #bridgeScript: string
  readonly #wanted: WindowRequest
  readonly #closed = new Listeners<[]>()
  readonly #focusChanged = new Listeners<[boolean]>()
  readonly #shortcut = new Listeners<[string]>()
  readonly #outsideLink = new Listeners<[string]>()
  #target: Target | undefined
  #page = new LoadedPage()
  #address: string
  #isFocused = false
  #isNavigating = false
  #isAsking = false
  #zoom = 1
  #density: number | undefined
  #tellPainted = () => {}
  #answer: RequestListener
  #takeAnswer: (answer: RequestListener) => void = () => {}

  constructor(origin: string, bridgeScript: string, wanted: WindowRequest) {
    this.#origin = origin
    this.#bridgeScript = bridgeScript
    this.#wanted = wanted
    this.#address = origin + wanted.path
    this.painted = new Promise((resolve) => {
      this.#tellPainted = resolve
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

  /** The target's id is also the id of the page's top frame. */
  get frameId(): string | undefined {
    return this.#target?.id
  }

  get sessionId(): string | undefined {
    return this.#target?.sessionId
  }

  onRequest(answer: RequestListener) {
    this.#answer = answer
    this.#takeAnswer(answer)
  }

  onPageGone(listener: () => void): Stop {
    return this.#page.gone.add(listener)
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

  /** Shows the window's page in `target`, at the address where the window was last. */
  async open(target: Target) {
    this.#target = target
    const { session } = target
    this.#watch(target)
    const settings = {
      origin: this.#origin,
      key: this.#key,
      shortcuts: this.#wanted.shortcuts ?? [],
      smallest: this.#wanted.smallest,
      asksBeforeClose: this.#wanted.mayClose !== undefined,
    }
    // The bridge comes first: it must be listening when the isolated world hands over its port.
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Inspector.enable'),
      session.send('Runtime.addBinding', { name: 'toHost', executionContextName: ISOLATED_WORLD }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: bridgeScriptFor(this.#origin, this.#bridgeScript),
      }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: isolatedScript(settings),
        worldName: ISOLATED_WORLD,
      }),
      session.send('Runtime.runIfWaitingForDebugger'),
      this.#resize(this.#wanted.size),
    ])
    await session.send('Page.navigate', { url: this.#address })
  }

  #watch({ id, session }: Target) {
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const isOurs = context.name === ISOLATED_WORLD && context.origin === this.#origin
      if (isOurs && context.auxData?.frameId === id) this.#page.context = context
    })
    session.on('Runtime.executionContextsCleared', () => this.#leavePage())
    session.on('Runtime.bindingCalled', ({ executionContextId, payload }) => {
      // Any other context is not the top frame of our own origin.
      if (executionContextId === this.#page.context?.id) this.#hear(unpack(payload))
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== id) return
      this.#isNavigating = false
      this.#remember(frame.url + (frame.urlFragment ?? ''))
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === id) this.#remember(url)
    })
    session.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
      if (frameId !== id) return
      this.#isNavigating = true
      if (!this.#isOwn(url)) this.#outsideLink.call(url)
    })
    session.on('Page.frameStartedNavigating', ({ frameId }) => {
      if (frameId === id) this.#isNavigating = true
    })
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === id) this.#isNavigating = false
    })
    session.on('Page.windowOpen', ({ url }) => this.#outsideLink.call(url))
    session.on('Page.domContentEventFired', () => {
      // A page gets no say in its closing before its user has touched it; this counts as the touch.
      session.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {})
      // No way back to the page on which the window started.
      session.send('Page.resetNavigationHistory').catch(() => {})
    })
    session.on('Page.javascriptDialogOpening', ({ type }) => void this.#answerDialog(session, type))
    session.on('Inspector.targetCrashed', () => this.#leavePage())
  }

  #isOwn(url: string): boolean {
    return URL.canParse(url) && new URL(url).origin === this.#origin
  }

  #remember(url: string) {
    if (this.#isOwn(url)) this.#address = url
  }

  #leavePage() {
    const page = this.#page
    if (!page.context) return
    this.#page = new LoadedPage()
    page.context = undefined
    page.held.clear()
    page.gone.call()
  }

  #hear(message: unknown) {
    const told = message as RequestMessage | { news: Partial<PageNews> }
    if (!('news' in told)) return void this.takeRequest(told)
    const { painted, focus, shortcut, outside, tooSmall } = told.news
    if (painted) this.#tellPainted()
    if (focus !== undefined) this.#changeFocus(focus)
    if (shortcut !== undefined) this.#shortcut.call(shortcut)
    if (outside !== undefined) this.#outsideLink.call(outside)
    if (tooSmall) this.#keepSmallest().catch(() => {})
  }

  #changeFocus(isFocused: boolean) {
    if (isFocused === this.#isFocused) return
    this.#isFocused = isFocused
    this.#focusChanged.call(isFocused)
  }

  /** Whether a message that came as an intercepted request was sent by this window's isolated world. */
  isOwnKey(key: string | undefined): boolean {
    return key === this.#key && this.#page.context !== undefined
  }

  async takeRequest({ id, channel, args }: RequestMessage) {
    const page = this.#page
    const request: PageRequest = { channel, args, url: this.#address }
    try {
      this.#deliver(page, { id, value: await this.#answer(request) })
    } catch (error) {
      this.#deliver(page, { id, error: error instanceof Error ? error.message : String(error) })
    }
  }

  push(channel: string, payload: unknown) {
    this.#deliver(this.#page, { push: channel, payload })
  }

  #deliver(page: LoadedPage, message: ToPage) {
    if (!page.context || !this.#target) return
    const packed = pack(message)
    const given: unknown[] = ['id' in message ? message.id : null]
    if (packed.bytes.length || packed.text.length > LARGE) {
      const ticket = randomUUID()
      page.held.set(ticket, join(packed))
      given.push('', ticket)
    } else given.push(packed.text)
    this.#target.session
      .send('Runtime.callFunctionOn', {
        functionDeclaration: 'function(...given) { fromHost(...given) }',
        arguments: given.map((value) => ({ value })),
        uniqueContextId: page.context.uniqueId,
        silent: true,
      })
      .catch(() => {}) // the page went away meanwhile
  }

  /** Hands out a large message that the page was told to collect, once. */
  collect(ticket: string): Uint8Array | undefined {
    const bytes = this.#page.held.get(ticket)
    this.#page.held.delete(ticket)
    return bytes
  }

  async #answerDialog(session: Session, type: string) {
    const isLeaving = type === 'beforeunload'
    // A page that reloads itself asks nobody, and one that leaves is refused where its request is answered.
    const isNavigation = isLeaving && this.#isNavigating
    await session.send('Page.handleJavaScriptDialog', { accept: isNavigation }).catch(() => {})
    if (!isLeaving || isNavigation || this.#isAsking) return
    this.#isAsking = true
    try {
      if (await this.#wanted.mayClose?.()) await this.close()
    } finally {
      this.#isAsking = false
    }
  }

  async close() {
    const target = this.#target
    if (!target) return
    const closed = new Promise<void>((resolve) => this.#closed.add(resolve))
    await target.browser.send('Target.closeTarget', { targetId: target.id }).then(
      () => closed,
      () => {},
    )
  }

  /** Told by the host when the window is no more. */
  leave() {
    this.#leavePage()
    this.#target = undefined
    this.#changeFocus(false)
    this.#closed.call()
  }

  /** Told by the host when the browser was lost under the window; `open` brings it back. */
  lose() {
    this.#leavePage()
    this.#target = undefined
  }

  async #resize(size: { width: number; height: number }) {
    const { browser, id } = this.#present()
    const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId: id })
    await browser.send('Browser.setWindowBounds', { windowId, bounds: size })
  }

  async #keepSmallest() {
    const { browser, id } = this.#present()
    const { bounds } = await browser.send('Browser.getWindowForTarget', { targetId: id })
    const { width, height } = this.#wanted.smallest
    await this.#resize({
      width: Math.max(bounds.width ?? 0, width),
      height: Math.max(bounds.height ?? 0, height),
    })
  }

  async bringToFront() {
    const { browser, id } = this.#present()
    await browser.send('Target.activateTarget', { targetId: id })
  }

  async reload() {
    await this.#present().session.send('Page.reload')
  }

  async clearPageCache() {
    await this.#present().session.send('Network.clearBrowserCache')
  }

  async zoom(factor: number) {
    const { session } = this.#present()
    if (this.#density === undefined) {
      const { result } = await session.send('Runtime.evaluate', { expression: 'devicePixelRatio' })
      this.#density = Number(result.value)
    }
    this.#zoom = factor
    await session.send('Emulation.setDeviceMetricsOverride', {
      width: 0,
      height: 0,
      mobile: false,
      scale: factor,
      deviceScaleFactor: this.#density * factor,
    })
  }

  #present(): Target {
    if (!this.#target) throw new Error('The window is closed')
    return this.#target
  }
}
