import { randomUUID } from 'node:crypto'
import type { HostWindow, PageRequest, RequestListener, Size, Stop, WindowRequest } from '../host.ts'
import { Listeners } from '../listeners.ts'
import type { DesktopSettings } from '../settings.ts'
import { Comebacks } from './comebacks.ts'
import { join, pack, unpack } from './packing.ts'
import {
  bridgeScriptFor,
  HOST_PATH,
  ISOLATED_WORLD,
  isolatedScript,
  LARGE,
  PART,
  type PageNews,
  type RequestMessage,
  type ToPage,
} from './page-scripts.ts'
import type { Session } from './pipe.ts'
import type { ExecutionContext, RemoteObject } from './protocol.ts'

/** The browser's side of a window. A window that survives its browser gets a new one. */
export interface Target {
  /** Also the id of the page's top frame. */
  id: string
  sessionId: string
  session: Session
  browser: Session
}

/** One document that is loaded, or about to be. */
class LoadedPage {
  readonly gone = new Listeners<[]>()
  /** Set while the page can be reached. */
  context: ExecutionContext | undefined
  readonly reached: Promise<void>
  #tellReached = () => {}

  constructor() {
    this.reached = new Promise((resolve) => {
      this.#tellReached = resolve
    })
  }

  reach(context: ExecutionContext) {
    this.context = context
    this.#tellReached()
  }

  /** What is left of the large messages that the page was told to collect, by their tickets. */
  readonly leaving = new Map<string, Uint8Array>()
  /** What has come of the page's large messages, by their ids. */
  readonly arriving = new Map<number, Uint8Array[]>()
}

export class ChromiumWindow implements HostWindow {
  readonly id = randomUUID()
  readonly painted: Promise<void>
  readonly isBox: boolean
  isClosed = false
  target: Target | undefined
  readonly #settings: DesktopSettings
  readonly #wanted: WindowRequest
  readonly #left: () => void
  readonly #key = randomUUID()
  readonly #closed = new Listeners<[]>()
  readonly #focusChanged = new Listeners<[boolean]>()
  readonly #shortcut = new Listeners<[string]>()
  readonly #outsideLink = new Listeners<[string]>()
  readonly #comebacks = new Comebacks()
  #page = new LoadedPage()
  /** Where the page is now, with its fragment: a page that was lost comes back here. */
  #address: string
  #isFocused = false
  /** How far a navigation is: the browser asks the page once before it leaves, as it does before it closes. */
  #leaving: 'no' | 'will ask' | 'has asked' = 'no'
  #isAsking = false
  #zoom = 1
  #tellPainted = () => {}
  readonly #gone: Promise<void>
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
    this.target = target
    this.#watch(target)
    await this.#inBrowser(() => this.#load(target))
  }

  async #load({ session }: Target) {
    const settings = {
      origin: this.#settings.origin,
      key: this.#key,
      path: HOST_PATH,
      large: LARGE,
      part: PART,
      shortcuts: this.#wanted.shortcuts ?? [],
      isMac: process.platform === 'darwin',
      smallest: this.#wanted.smallest,
      asksBeforeClose: this.#wanted.mayClose !== undefined,
    }
    const resized = this.#resize(this.#wanted.size)
    // The bridge comes first: it must be listening when the isolated world hands over its port.
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Inspector.enable'),
      session.send('Runtime.addBinding', { name: 'toHost', executionContextName: ISOLATED_WORLD }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: bridgeScriptFor(this.#settings.origin, this.#settings.bridgeScript),
      }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: isolatedScript(settings),
        worldName: ISOLATED_WORLD,
      }),
      session.send('Runtime.runIfWaitingForDebugger'),
    ])
    await Promise.all([session.send('Page.navigate', { url: this.#address }), resized])
    if (this.#zoom !== 1) await this.zoom(this.#zoom)
  }

  #watch({ id, session }: Target) {
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const isOurs = context.name === ISOLATED_WORLD && context.origin === this.#settings.origin
      if (!isOurs || context.auxData?.frameId !== id) return
      this.#page.reach(context)
      // A page gets no say in its closing before its user has touched it; this counts as the touch.
      session.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {})
    })
    session.on('Runtime.executionContextsCleared', () => this.#leavePage())
    session.on('Runtime.bindingCalled', ({ executionContextId, payload }) => {
      // Any other context is not the top frame of our own origin.
      if (executionContextId === this.#page.context?.id) this.#hear(unpack(payload))
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== id) return
      this.#leaving = 'no'
      this.#remember(frame.url + (frame.urlFragment ?? ''))
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === id) this.#remember(url)
    })
    session.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
      if (frameId !== id) return
      this.#leaving = 'will ask'
      if (!this.#isOwn(url)) this.#outsideLink.call(url)
    })
    session.on('Page.frameStartedNavigating', ({ frameId }) => {
      // One that the page wanted has asked by now; one that the host wanted asks only then.
      if (frameId === id && this.#leaving === 'no') this.#leaving = 'will ask'
    })
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === id) this.#leaving = 'no'
    })
    session.on('Page.windowOpen', ({ url }) => this.#outsideLink.call(url))
    session.on('Page.domContentEventFired', () => {
      // No way back to the page on which the window started.
      session.send('Page.resetNavigationHistory').catch(() => {})
    })
    session.on('Page.javascriptDialogOpening', ({ type }) => void this.#answerDialog(session, type))
    session.on('Inspector.targetCrashed', () => {
      this.#leavePage()
      if (this.#comebacks.mayTry()) session.send('Page.navigate', { url: this.#address }).catch(() => {})
    })
  }

  #isOwn(url: string): boolean {
    return URL.canParse(url) && new URL(url).origin === this.#settings.origin
  }

  #remember(url: string) {
    if (this.#isOwn(url)) this.#address = url
  }

  #leavePage() {
    const page = this.#page
    if (!page.context) return
    this.#page = new LoadedPage()
    page.context = undefined
    page.gone.call()
  }

  #hear(message: unknown) {
    const told = message as RequestMessage | { news: Partial<PageNews> }
    if (!('news' in told)) return void this.#takeRequest(told)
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

  async #takeRequest({ id, channel, args }: RequestMessage) {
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
    if (!page.context || !this.target) return
    const packed = pack(message)
    const given: unknown[] = ['id' in message ? message.id : null]
    if (packed.bytes.length || packed.text.length > LARGE) {
      const ticket = randomUUID()
      page.leaving.set(ticket, join(packed))
      given.push('', ticket)
    } else given.push(packed.text)
    this.target.session
      .send('Runtime.callFunctionOn', {
        functionDeclaration: 'function(...given) { fromHost(...given) }',
        arguments: given.map((value) => ({ value })),
        uniqueContextId: page.context.uniqueId,
        silent: true,
      })
      .catch(() => {}) // the page went away meanwhile
  }

  /** Takes the next part of a large message of the page. */
  takePart(id: number, bytes: Uint8Array[], isLast: boolean) {
    const { arriving } = this.#page
    const parts = [...(arriving.get(id) ?? []), ...bytes]
    if (!isLast) return void arriving.set(id, parts)
    arriving.delete(id)
    void this.#takeRequest(unpack(Buffer.concat(parts)) as RequestMessage)
  }

  /** Hands out the next part of a large message that the page was told to collect. */
  nextPart(ticket: string): { bytes: Uint8Array; isLast: boolean } | undefined {
    const { leaving } = this.#page
    const rest = leaving.get(ticket)
    if (!rest) return undefined
    const isLast = rest.length <= PART
    if (isLast) leaving.delete(ticket)
    else leaving.set(ticket, rest.subarray(PART))
    return { bytes: rest.subarray(0, PART), isLast }
  }

  /**
   * Evaluates in the page's isolated world. It starts anew in the next page when this one goes away meanwhile,
   * and answers undefined when the window does.
   */
  async inPage<Answer>(expression: string): Promise<Answer | undefined> {
    return this.#evaluate(expression, async (target, { value }) => value as Answer, true)
  }

  /** The real paths of the files that an expression evaluates to. */
  async pathsInPage(expression: string): Promise<string[]> {
    const paths = await this.#evaluate(expression, async ({ session }, { objectId = '' }) => {
      const { result } = await session.send('Runtime.getProperties', { objectId, ownProperties: true })
      const files = result.flatMap(({ name, value }) => (/^\d+$/.test(name) ? [value?.objectId ?? ''] : []))
      return Promise.all(files.map((file) => session.send('DOM.getFileInfo', { objectId: file })))
    })
    return (paths ?? []).map(({ path }) => path)
  }

  async #evaluate<Answer>(
    expression: string,
    read: (target: Target, result: RemoteObject) => Promise<Answer>,
    returnByValue = false,
  ): Promise<Answer | undefined> {
    while (!this.isClosed) {
      await Promise.race([this.#page.reached, this.#gone])
      const { target } = this
      const page = this.#page
      if (!target || !page.context) continue
      const asked = { expression, returnByValue, awaitPromise: true, userGesture: true }
      const answer = target.session
        .send('Runtime.evaluate', { ...asked, uniqueContextId: page.context.uniqueId })
        .then(async ({ result, exceptionDetails }) => {
          const thrown =
            exceptionDetails && (exceptionDetails.exception?.description ?? exceptionDetails.text)
          return { thrown, read: thrown ? undefined : await read(target, result) }
        })
        .catch(() => undefined) // the page went away, which its events tell a moment later
      const outcome = await Promise.race([answer, this.#gone])
      if (outcome?.thrown) throw new Error(outcome.thrown)
      if (outcome) return outcome.read
    }
    return undefined
  }

  async #answerDialog(session: Session, type: string) {
    const isClosing = type === 'beforeunload' && this.#leaving !== 'will ask'
    // A page that reloads itself asks nobody, and one that leaves is refused where its request is answered.
    const accept = type === 'beforeunload' && !isClosing
    if (accept) this.#leaving = 'has asked'
    await session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {})
    if (!isClosing || this.#isAsking) return
    this.#isAsking = true
    try {
      if (await this.#wanted.mayClose?.()) await this.close()
    } finally {
      this.#isAsking = false
    }
  }

  async close() {
    const { target } = this
    if (!target) return this.leave()
    await target.browser.send('Target.closeTarget', { targetId: target.id }).then(
      () => this.#gone,
      () => {}, // it is closed already, or its browser is gone
    )
  }

  /** The window is no more. */
  leave() {
    if (this.isClosed) return
    this.isClosed = true
    this.lose()
    this.#closed.call()
    this.#left()
  }

  /** The browser was lost under the window; `open` brings it back. */
  lose() {
    this.#leavePage()
    this.target = undefined
    this.#changeFocus(false)
  }

  async #resize(size: Size) {
    await this.#inBrowser(async ({ browser, id }) => {
      const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId: id })
      await browser.send('Browser.setWindowBounds', { windowId, bounds: size })
    })
  }

  async #keepSmallest() {
    await this.#inBrowser(async ({ browser, id }) => {
      const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId: id })
      const { width, height } = this.#wanted.smallest
      const larger = {
        width: Math.max(bounds.width ?? 0, width),
        height: Math.max(bounds.height ?? 0, height),
      }
      await browser.send('Browser.setWindowBounds', { windowId, bounds: larger })
    })
  }

  async bringToFront() {
    await this.#inBrowser(async ({ browser, id }) => {
      const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId: id })
      if (bounds.windowState === 'minimized') {
        await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
      }
      await browser.send('Target.activateTarget', { targetId: id })
    })
  }

  async reload() {
    await this.#inBrowser(({ session }) => session.send('Page.reload'))
  }

  async clearPageCache() {
    await this.#inBrowser(({ session }) => session.send('Network.clearBrowserCache'))
  }

  async zoom(factor: number) {
    await this.#inBrowser(async ({ session }) => {
      const { result } = await session.send('Runtime.evaluate', { expression: 'devicePixelRatio' })
      const density = Number(result.value) / this.#zoom
      await session.send('Emulation.setDeviceMetricsOverride', {
        width: 0,
        height: 0,
        mobile: false,
        scale: factor,
        deviceScaleFactor: density * factor,
      })
    })
    this.#zoom = factor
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
