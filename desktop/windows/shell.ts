import { randomUUID } from 'node:crypto'
import { startBrowser, type RunningBrowser } from '../browser/index.ts'
import type { HostWindow, WindowRequest } from '../host.ts'
import { Listeners } from '../listeners.ts'
import type { DesktopSettings, Permission } from '../settings.ts'
import { Comebacks } from './comebacks.ts'
import type { Target } from './frame.ts'
import { EMPTY_PAGE, PrivateOrigin } from './private-origin.ts'
import { ChromiumWindow } from './window.ts'

const PERMISSIONS: Record<Permission, string> = {
  microphone: 'audioCapture',
  'clipboard-read': 'clipboardReadWrite',
  'clipboard-write': 'clipboardSanitizedWrite',
  notifications: 'notifications',
}

const BOX = { size: { width: 480, height: 260 }, smallest: { width: 0, height: 0 } }

/** The windows of the program, and the browser behind them, which runs as long as there is one. */
export class ChromiumShell {
  readonly locale = Intl.DateTimeFormat().resolvedOptions().locale
  readonly allWindowsClosed = new Listeners<[]>()
  readonly #settings: DesktopSettings
  readonly #origin: PrivateOrigin
  readonly #comebacks = new Comebacks()
  #all: readonly ChromiumWindow[] = []
  #browser: Promise<RunningBrowser> | undefined
  #ending: Promise<void> | undefined
  #devtools: string | undefined
  /** Those who wait for a new window, by the mark in the address on which it starts. */
  readonly #expected = new Map<string, (target: Target) => void>()

  constructor(settings: DesktopSettings) {
    this.#settings = settings
    this.#origin = new PrivateOrigin(settings, (frameId) =>
      this.#all.find((window) => window.target?.id === frameId),
    )
  }

  /** Without the small ones in which a message box stands. */
  get windows(): readonly ChromiumWindow[] {
    return this.#all.filter((window) => !window.isBox)
  }

  get devtoolsAddress(): string | undefined {
    return this.#devtools && `http://${this.#devtools}`
  }

  async userAgent(): Promise<string> {
    if (!this.#browser) throw new Error('No window is open')
    const { userAgent } = await (await this.#browser).pipe.session().send('Browser.getVersion')
    return userAgent.replace('Headless', '')
  }

  async openWindow(wanted: WindowRequest, isBox = false): Promise<ChromiumWindow> {
    const window = new ChromiumWindow(this.#settings, wanted, isBox, () => this.#left(window))
    await this.#show(window)
    return window
  }

  /** Gives a dialog the window in which it stands: the given one, or a small one of its own. */
  async standing<Answer>(
    over: HostWindow | undefined,
    show: (window: ChromiumWindow) => Promise<Answer>,
  ): Promise<Answer> {
    const given = this.#all.find((window) => window === over)
    const window = given ?? (await this.openWindow({ path: EMPTY_PAGE, ...BOX }, true))
    try {
      return await show(window)
    } finally {
      if (!given) await window.close()
    }
  }

  /** Closes everything without asking, and without telling that no window is left. */
  async close() {
    const windows = this.#all
    this.#all = []
    await this.#endBrowser()
    for (const window of windows) window.leave()
  }

  async #show(window: ChromiumWindow) {
    const target = await this.#newTarget(window.isBox)
    if (window.isClosed) return void target.browser.send('Target.closeTarget', { targetId: target.id })
    if (!this.#all.includes(window)) this.#all = [...this.#all, window]
    await window.open(target)
  }

  #left(window: ChromiumWindow) {
    if (!this.#all.includes(window)) return
    this.#all = this.#all.filter((other) => other !== window)
    if (!this.#all.length) void this.#endBrowser()
    if (!window.isBox && !this.windows.length) this.allWindowsClosed.call()
  }

  /** On some systems the browser would outlive its last window. */
  #endBrowser(): Promise<void> {
    const browser = this.#browser
    this.#browser = undefined
    this.#ending = Promise.all([this.#ending, browser?.then((running) => running.close())]).then(
      () => {},
      () => {}, // it never came up, which whoever started it was told
    )
    return this.#ending
  }

  async #newTarget(isBox: boolean): Promise<Target> {
    await this.#ending
    const mark = randomUUID()
    const page = this.#blankPage(mark, isBox)
    const attached = new Promise<Target>((resolve) => this.#expected.set(mark, resolve))
    try {
      const isFirst = this.#browser === undefined
      this.#browser ??= this.#start(page)
      const browser = await this.#browser
      if (!isFirst) await browser.openAppWindow(page)
      const gone = browser.ended.then(() => {
        throw new Error('The browser ended before its window was there')
      })
      return await Promise.race([attached, gone])
    } finally {
      this.#expected.delete(mark)
    }
  }

  /**
   * The right colour from the first frame on; starting at the private origin would show an error page first.
   * The browser remembers by this page which windows were maximised, and a message box never is.
   */
  #blankPage(mark: string, isBox: boolean): string {
    const { name, background } = this.#settings
    const page = `<!doctype html><meta name="color-scheme" content="light dark"><title>${name}</title><style>${isBox ? '/* box */' : ''}
      html { background: ${background.light} }
      @media (prefers-color-scheme: dark) { html { background: ${background.dark} } }</style>`
    return `data:text/html,${encodeURIComponent(page)}#${mark}`
  }

  #start(firstPage: string): Promise<RunningBrowser> {
    const { name, dataFolder, headless = false, devtoolsPort, permissions = [], origin } = this.#settings
    const starting = startBrowser(
      { name, profile: dataFolder, locale: this.locale, headless, devtoolsPort, firstPage },
      (pipe) => {
        const root = pipe.session()
        root.on('Fetch.requestPaused', (paused) => {
          this.#origin.answer(root, paused).catch(() => {}) // the browser went away meanwhile
        })
        root.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, url } }) => {
          const mark = url.slice(url.lastIndexOf('#') + 1)
          const expecting = this.#expected.get(mark)
          if (expecting)
            expecting({ id: targetId, sessionId, session: pipe.session(sessionId), browser: root })
          // A window that the program did not ask for: the browser's menu offers to search for a word, say.
          else if (!url.startsWith('devtools:')) {
            root.send('Target.closeTarget', { targetId }).catch(() => {})
            this.windows[0]?.leadOutside(url)
          }
        })
        root.on('Target.detachedFromTarget', ({ sessionId }) => {
          this.#all.find((window) => window.target?.sessionId === sessionId)?.leave()
        })
        // Written before the browser has read anything, in this order: no request of a page comes too early.
        return [
          root.send('Fetch.enable', { patterns: this.#origin.patterns }),
          root.send('Browser.grantPermissions', {
            origin,
            permissions: permissions.map((each) => PERMISSIONS[each]),
          }),
          root.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
          root.send('Target.setAutoAttach', {
            autoAttach: true,
            waitForDebuggerOnStart: true,
            flatten: true,
            filter: [{ type: 'page' }],
          }),
        ]
      },
    )
    void starting
      .then((browser) => {
        this.#devtools = browser.devtools
        return browser.ended
      })
      .catch(() => ({ isLost: false })) // whoever wanted the first window was told why
      .then(({ isLost }) => {
        if (this.#browser !== starting) return
        this.#browser = undefined
        void this.#bringBack(isLost)
      })
    return starting
  }

  async #bringBack(isWanted: boolean) {
    const windows = this.#all
    if (!isWanted || !this.#comebacks.mayTry()) {
      for (const window of windows) window.leave()
      return
    }
    for (const window of windows) window.lose()
    for (const window of windows) await this.#show(window).catch(() => window.leave())
  }
}
