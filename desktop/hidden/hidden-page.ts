import type { DevToolsPipe, PausedRequest, Session } from '../browser/index.ts'
import type { HiddenPage, HiddenPageRequest } from '../host.ts'

interface Opening extends HiddenPageRequest {
  browserEnded: Promise<unknown>
  /** Called once the page is gone, whatever has ended it. */
  left: () => void
}

/** These stay open as long as the page does, so nothing waits for their end. */
const ENDLESS = new Set(['EventSource', 'WebSocket'])

export class ChromiumHiddenPage implements HiddenPage {
  status: number | undefined
  readonly #root: Session
  readonly #session: Session
  readonly #targetId: string
  readonly #contextId: string
  readonly #opening: Opening
  /** Rejects when there is nobody left who would answer. */
  readonly #gone: Promise<never>
  #lose: (error: Error) => void = () => {}
  /** Requests under way, with the document that has made them. */
  readonly #underWay = new Map<string, string>()
  readonly #unanswered = new Map<string, () => void>()

  /** Everything that the page may ask for goes through the proxy, addresses of this machine included. */
  static async open(pipe: DevToolsPipe, opening: Opening): Promise<ChromiumHiddenPage> {
    const root = pipe.session()
    const proxy = { proxyServer: `http://${opening.proxy}`, proxyBypassList: '<-loopback>' }
    const { browserContextId } = await root.send('Target.createBrowserContext', proxy)
    await root.send('Browser.setDownloadBehavior', { behavior: 'deny', browserContextId })
    const { targetId } = await root.send('Target.createTarget', { url: 'about:blank', browserContextId })
    const { sessionId } = await root.send('Target.attachToTarget', { targetId, flatten: true })
    const session = pipe.session(sessionId)
    const page = new ChromiumHiddenPage({ root, session, targetId, contextId: browserContextId }, opening)
    await Promise.all([
      session.send('Page.enable'),
      session.send('Network.enable'),
      session.send('Inspector.enable'),
    ])
    return page
  }

  private constructor(
    where: { root: Session; session: Session; targetId: string; contextId: string },
    opening: Opening,
  ) {
    this.#root = where.root
    this.#session = where.session
    this.#targetId = where.targetId
    this.#contextId = where.contextId
    this.#opening = opening
    this.#gone = new Promise((_, reject) => {
      this.#lose = reject
    })
    this.#gone.catch(() => {}) // heard by whoever calls next
    void opening.browserEnded.then(() => this.#lose(new Error('The hidden browser has ended')))
    this.#listen()
  }

  get isQuiet(): boolean {
    return this.#underWay.size === 0
  }

  async visit(url: string) {
    const { errorText } = await this.#unlessGone(this.#session.send('Page.navigate', { url }))
    if (errorText) throw new Error(errorText)
  }

  async evaluate(expression: string): Promise<unknown> {
    const run = async () => {
      const world = { frameId: this.#targetId, worldName: 'reader' }
      const { executionContextId: contextId } = await this.#session.send('Page.createIsolatedWorld', world)
      return this.#session.send('Runtime.evaluate', { expression, contextId, returnByValue: true })
    }
    const evaluated = await this.#unlessGone(
      run().catch((error: unknown) => {
        if (this.#session.isClosed) throw error
        return undefined // another page has taken its place in between
      }),
    )
    const { exceptionDetails } = evaluated ?? {}
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return evaluated?.result.value
  }

  async close() {
    this.#lose(new Error('The page was closed'))
    for (const answered of this.#unanswered.values()) answered()
    const { browserContextId } = { browserContextId: this.#contextId }
    await this.#root.send('Target.disposeBrowserContext', { browserContextId }).catch(() => {}) // it went with its browser
    this.#opening.left()
  }

  /** Whether a paused request, or the answer to one, may go on. */
  async judge(paused: PausedRequest): Promise<boolean> {
    const { requestId, networkId = requestId, frameId, resourceType, request } = paused
    const isPage = frameId === this.#targetId && resourceType === 'Document'
    if (paused.responseStatusCode !== undefined || paused.responseErrorReason !== undefined) {
      if (isPage) this.status = paused.responseStatusCode
      this.#unanswered.get(networkId)?.()
      this.#unanswered.delete(networkId)
      return true
    }
    const answered =
      resourceType === 'Document'
        ? new Promise<void>((resolve) => this.#unanswered.set(networkId, resolve))
        : Promise.resolve()
    return this.#opening.mayLoad({ url: request.url, type: resourceType.toLowerCase(), isPage, answered })
  }

  async #unlessGone<Answer>(answer: Promise<Answer>): Promise<Answer> {
    return Promise.race([answer, this.#gone])
  }

  #listen() {
    const session = this.#session
    session.on('Inspector.targetCrashed', () => this.#lose(new Error('The page has crashed')))
    // A message box would stop the page until somebody answers.
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      session.send('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' }).catch(() => {})
    })
    session.on('Network.requestWillBeSent', ({ requestId, loaderId, type = '' }) => {
      if (!ENDLESS.has(type)) this.#underWay.set(requestId, loaderId)
    })
    session.on('Network.loadingFinished', ({ requestId }) => this.#underWay.delete(requestId))
    session.on('Network.loadingFailed', ({ requestId }) => this.#underWay.delete(requestId))
    // Nobody tells how the requests of the page before have ended.
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== this.#targetId) return
      for (const [requestId, loaderId] of this.#underWay)
        if (loaderId !== frame.loaderId) this.#underWay.delete(requestId)
    })
  }
}
