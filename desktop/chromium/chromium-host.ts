/*
 * Opens windows in one shared browser process, starts that process on demand and closes it after
 * the last window. Each new window starts on a blank page whose address ends in a random mark;
 * when the browser reports a target with that address, the mark leads back to the caller who waits
 * for it. Detached sessions and the end of the process both take windows off the same list.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { HostWindow, WindowRequest } from '../host.ts'
import { Listeners } from '../listeners.ts'
import type { DesktopSettings, Permission } from '../settings.ts'
import { startBrowser, type RunningBrowser } from './browser.ts'
import { PrivateOrigin } from './private-origin.ts'
import { ChromiumWindow, type Target } from './window.ts'

const PERMISSIONS: Record<Permission, string> = {
  microphone: 'audioCapture',
  'clipboard-read': 'clipboardReadWrite',
  'clipboard-write': 'clipboardSanitizedWrite',
  notifications: 'notifications',
}

/** The windows of the program and the browser behind them, which starts with the first window. */
export class ChromiumShell {
  readonly locale = Intl.DateTimeFormat().resolvedOptions().locale
  readonly allWindowsClosed = new Listeners<[]>()
  #settings: DesktopSettings
  #origin: PrivateOrigin
  /**
   * Replaced and never changed in place, so a loop over it goes on undisturbed while windows are
   * taken off.
   */
  #windows: ChromiumWindow[] = []
  /**
   * Holds the promise, not the browser, so that callers who come during the start share it.
   */
  #browser: Promise<RunningBrowser> | undefined
  #stopping: Promise<void> | undefined
  /** Those who wait for a new window, by the mark in the address on which it starts. */
  #expected = new Map<string, (target: Target) => void>()

  constructor(settings: DesktopSettings) {
    this.#settings = settings
    this.#origin = new PrivateOrigin(settings, (frameId) =>
      this.#windows.find((window) => window.frameId === frameId),
    )
  }

  get windows(): readonly HostWindow[] {
    return [...this.#windows]
  }

  get devtoolsAddress(): string | undefined {
    if (this.#settings.devtoolsPort === undefined) return undefined
    // The browser writes the port it really uses on the first line of this file in its profile.
    // Reading throws while the file does not exist.
    const [port] = readFileSync(join(this.#settings.dataFolder, 'DevToolsActivePort'), 'utf8').split('\n')
    return `http://127.0.0.1:${port}`
  }

  async openWindow(wanted: WindowRequest): Promise<ChromiumWindow> {
    const window = new ChromiumWindow(this.#settings.origin, this.#settings.bridgeScript, wanted)
    const target = await this.#newTarget()
    // Listed before it opens, so that the lookup given to PrivateOrigin covers it meanwhile.
    this.#windows = [...this.#windows, window]
    await window.open(target)
    return window
  }

  async #newTarget(): Promise<Target> {
    const mark = randomUUID()
    // Registered before the browser hears of the page, or the target could attach with nobody
    // waiting.
    const attached = new Promise<Target>((resolve) => this.#expected.set(mark, resolve))
    const page = this.#blankPage(mark)
    // A browser that is closing must be gone first; by then #browser is undefined again and the
    // next line but one starts a new one.
    await this.#stopping
    // Read before the assignment below: the first window comes with the start itself, and only
    // later ones need openAppWindow.
    const isRunning = this.#browser !== undefined
    this.#browser ??= this.#start(page)
    try {
      const browser = await this.#browser
      if (isRunning) await browser.openAppWindow(page)
      const gone = browser.ended.then(() => {
        throw new Error('The browser ended before its window was there')
      })
      // The race also keeps handling the rejection of gone long after attached has won, when the
      // browser ends in the usual way.
      return await Promise.race([attached, gone])
    } finally {
      // After a failure too: a target that still turns up with this mark is then closed as one
      // that nobody asked for.
      this.#expected.delete(mark)
    }
  }

  /** The right colour from the first frame on; starting at the private origin would show an error page first. */
  #blankPage(mark: string): string {
    const { name, background } = this.#settings
    const style = `html{background:${background.light}}@media(prefers-color-scheme:dark){html{background:${background.dark}}}`
    const page = `<!doctype html><meta name="color-scheme" content="light dark"><title>${name}</title><style>${style}</style>`
    // Encoding turns the # of a colour such as #fff into %23, so the only bare # is the one before
    // the mark.
    return `data:text/html,${encodeURIComponent(page)}#${mark}`
  }

  async #start(firstPage: string): Promise<RunningBrowser> {
    const { name, dataFolder, headless = false, devtoolsPort, permissions = [], origin } = this.#settings
    const browser = startBrowser({
      name,
      profile: dataFolder,
      locale: this.locale,
      headless,
      devtoolsPort,
      firstPage,
    })
    const root = browser.pipe.session()
    root.on('Fetch.requestPaused', (paused) => {
      this.#origin.answer(root, paused).catch(() => {}) // the browser went away meanwhile
    })
    root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const mark = [...this.#expected.keys()].find((key) => targetInfo.url.endsWith(key))
      const target = {
        id: targetInfo.targetId,
        sessionId,
        session: browser.pipe.session(sessionId),
        browser: root,
      }
      if (mark) this.#expected.get(mark)?.(target)
      else if (!targetInfo.url.startsWith('devtools:')) {
        // A window that nobody asked for.
        root.send('Target.closeTarget', { targetId: targetInfo.targetId }).catch(() => {})
      }
    })
    root.on('Target.detachedFromTarget', ({ sessionId }) => {
      const window = this.#windows.find((other) => other.sessionId === sessionId)
      if (window) this.#closed(window)
    })
    // #browser is cleared first, so that the close() called for the last window finds nothing to
    // end. With two windows left, the first call of #closed returns early and the second tells the
    // listeners, once.
    void browser.ended.then(() => {
      this.#browser = undefined
      for (const window of this.#windows) this.#closed(window)
    })
    // Written before the browser has read anything, in this order: no request of a page can come too early.
    await Promise.all([
      root.send('Fetch.enable', { patterns: this.#origin.patterns }),
      root.send('Browser.grantPermissions', {
        origin,
        permissions: permissions.map((name) => PERMISSIONS[name]),
      }),
      root.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
      root.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'page' }],
      }),
    ])
    return browser
  }

  #closed(window: ChromiumWindow) {
    this.#windows = this.#windows.filter((other) => other !== window)
    window.leave()
    if (this.#windows.length) return
    // Set before the listeners run, so that a window opened by one of them waits for the old
    // browser to end.
    this.#stopping = this.close()
    this.allWindowsClosed.call()
  }

  async close() {
    const browser = await this.#browser
    await browser?.close()
  }
}
