import type { DesktopHost, HostWindow } from '../../../desktop/index.ts'
import { answerRequest, type Page, setPushTargets } from '../../ipc/index.ts'
import { accountRuntime, logMetadata, systemEnv, warnErrorMetadata } from '../../runtime/index.ts'
import { LINK_POLICY, openExternalStrict } from './external-open.ts'
import { nextZoom, ZOOM_SHORTCUTS } from './zoom.ts'

const SIZE = { width: 1440, height: 860 }
/** The narrowest docked columns side by side: sidebar 180, main content 560, assistant 400. */
const SMALLEST_SIZE = { width: 1140, height: 720 }

interface AppWindowOptions {
  path?: string
  /** Asked at every close; the window closes freely without it. */
  mayClose?: () => Promise<boolean>
}

/** One window of the application and the page that is loaded in it now. */
export interface AppWindow {
  readonly host: HostWindow
  currentPage(): Page
}

/** Opens the application's windows and connects each to the gateway. */
export class AppWindows {
  readonly #host: DesktopHost
  readonly #pageOrigin: string
  /** Resolves when there is somebody to answer; the first window is opened before. */
  readonly #isMounted: Promise<void>
  readonly #open = new Map<string, AppWindow>()
  /** Every window opens with it. */
  #zoom = 1
  #keepZoom: (factor: number) => void = () => {}
  /** When a window last got or lost the focus. */
  #focusChangedAt = systemEnv.monotonic()

  constructor(host: DesktopHost, pageOrigin: string, isMounted: Promise<void>) {
    this.#host = host
    this.#pageOrigin = pageOrigin
    this.#isMounted = isMounted
    setPushTargets(() => this.all.map((window) => window.currentPage()))
  }

  get all(): readonly AppWindow[] {
    return [...this.#open.values()]
  }

  /** Since when the author has been elsewhere; 0 while one of the windows has the focus. */
  get msWithoutFocus(): number {
    if (this.all.some(({ host }) => host.isFocused)) return 0
    return systemEnv.monotonic() - this.#focusChangedAt
  }

  async createWindow({ path = '/', mayClose }: AppWindowOptions = {}): Promise<AppWindow> {
    const host = await this.#host.openWindow({
      path,
      size: SIZE,
      smallest: SMALLEST_SIZE,
      shortcuts: ZOOM_SHORTCUTS,
      ...(mayClose && { mayClose }),
    })
    const window: AppWindow = { host, currentPage: pagesOf(host) }
    this.#open.set(host.id, window)
    host.onClosed(() => this.#open.delete(host.id))
    host.onFocusChange(() => (this.#focusChangedAt = systemEnv.monotonic()))
    host.onRequest(async (request) => {
      // Asked for at once: after any wait another page may have taken its place.
      const page = window.currentPage()
      await this.#isMounted
      return answerRequest({ ...request, page }, this.#pageOrigin)
    })
    host.onOutsideLink((url) => void this.#openOutside(url))
    host.onShortcut((chord) => void this.zoom(host.id, chord))
    if (this.#zoom !== 1) await host.zoom(this.#zoom)
    logMetadata('[main] browser-window-close-guard-ready', { numbers: { pid: process.pid } })
    return window
  }

  /** The first window may be open before anybody knows how large its author wants it. */
  async startZoom(factor: number, keep: (factor: number) => void): Promise<void> {
    this.#zoom = factor
    this.#keepZoom = keep
    if (factor !== 1) await Promise.all(this.all.map(({ host }) => host.zoom(factor)))
  }

  /** What a zoom key does in a window holds for all that open later, also after the next start. */
  async zoom(windowId: string, chord: string): Promise<void> {
    const host = this.#open.get(windowId)?.host
    if (!host) return
    this.#zoom = nextZoom(host.zoomFactor, chord)
    this.#keepZoom(this.#zoom)
    await host.zoom(this.#zoom)
  }

  /** The page is told nothing either way. */
  async #openOutside(url: string): Promise<void> {
    try {
      await openExternalStrict(url, LINK_POLICY, (safe) => this.#host.openOutside(safe))
    } catch (error) {
      warnErrorMetadata('[windows] A link was not opened', error)
    }
  }
}

/** Every load is a page of its own: what was meant for the last one never reaches the next. */
function pagesOf(window: HostWindow): () => Page {
  let current: Page | undefined
  return () => (current ??= startPage())

  function startPage(): Page {
    let isGone = false
    const page: Page = {
      id: systemEnv.uuid(),
      windowId: window.id,
      push: (channel, payload) => {
        if (!isGone) window.push(channel, payload)
      },
      onGone: (listener) => {
        if (isGone) {
          listener()
          return () => {}
        }
        return window.onPageGone(listener)
      },
    }
    accountRuntime.withoutContext(() =>
      window.onPageGone(() => {
        isGone = true
        if (current === page) current = undefined
      }),
    )
    return page
  }
}
