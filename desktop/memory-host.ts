/*
 * Stands in for the desktop in tests, with plain objects and listener lists where a real one has a
 * browser. The host keeps the list of open windows and records what the program asked of it, while
 * answers come from `author` and `hiddenPage`, which a test may replace. Each window gets a
 * callback from the host, through which its own close takes it off the list. Requests, answers and
 * pushes are packed and unpacked on their way, so neither side holds the other's objects.
 */
import { randomBytes } from 'node:crypto'
import type {
  DesktopHost,
  FileChoice,
  HiddenPage,
  HiddenPageRequest,
  HostWindow,
  MessageBox,
  RequestListener,
  SaveChoice,
  Stop,
  WindowRequest,
} from './host.ts'
import { Listeners } from './listeners.ts'
import { join, pack, unpack } from './page/index.ts'
import { decrypt, encrypt, KEY_BYTES } from './system/index.ts'

const ORIGIN = 'https://memory.invalid'

/** What the author answers. Replace a member to answer otherwise. */
export interface Author {
  messageBox(message: MessageBox): number | Promise<number>
  files(wish: FileChoice): string[]
  savePath(wish: SaveChoice): string | undefined
}

/** A desktop without a browser: a test plays the pages, the author and the system. */
export interface MemoryHost extends DesktopHost {
  readonly windows: readonly MemoryWindow[]
  readonly author: Author
  openWindow(wanted: WindowRequest): Promise<MemoryWindow>
  /** What a hidden page is. There is no web until a test brings one. */
  hiddenPage: (wanted: HiddenPageRequest) => HiddenPage
  /** What the program showed and opened so far, oldest first. */
  readonly messages: readonly MessageBox[]
  readonly openedOutside: readonly string[]
  readonly linkSchemes: readonly string[]
  readonly relaunches: readonly (readonly string[])[]
  /** The system tells the program to end. */
  endSystem(): void
  /** The machine sleeps and wakes. */
  sleep(): void
  power: DesktopHost['power'] & { isOnBattery: boolean }
}

export function createMemoryHost({ locale = 'en-US' } = {}): MemoryHost {
  // Made anew for each host, so what one host encrypted cannot be decrypted by another.
  const key = randomBytes(KEY_BYTES)
  const allWindowsClosed = new Listeners<[]>()
  const systemEnd = new Listeners<[]>()
  const resumed = new Listeners<[]>()
  const messages: MessageBox[] = []
  const openedOutside: string[] = []
  const linkSchemes: string[] = []
  const relaunches: (readonly string[])[] = []
  let windows: readonly MemoryWindow[] = []

  const author: Author = {
    messageBox: ({ message }) => {
      throw new Error(`Nobody answers the message box "${message}"`)
    },
    files: () => [],
    savePath: () => undefined,
  }
  const closeAll = () => {
    // The list is emptied first, so a listener that runs during the closing already sees no
    // windows. vanish() does not call back to the host, so onAllWindowsClosed stays silent here,
    // unlike when the last window closes by itself.
    const open = windows
    windows = []
    for (const window of open) window.vanish()
  }
  const host: MemoryHost = {
    locale,
    author,
    messages,
    openedOutside,
    linkSchemes,
    relaunches,
    get windows() {
      return windows
    },
    secrets: {
      opened: Promise.resolve(),
      keptIn: 'file',
      encrypt: (text) => encrypt(key, text),
      decrypt: (bytes) => decrypt(key, bytes),
    },
    power: {
      isOnBattery: false,
      onResume: (listener) => resumed.add(listener),
    },
    async openWindow(wanted) {
      const window: MemoryWindow = new MemoryWindow(wanted, () => {
        // Closing a window again, or after closeAll, gets here too; without this check an empty
        // list would be reported a second time. With two windows open, closing the first leaves
        // one and reports nothing, and closing the second reports once.
        if (!windows.includes(window)) return
        windows = windows.filter((other) => other !== window)
        if (!windows.length) allWindowsClosed.call()
      })
      windows = [...windows, window]
      return window
    },
    async showMessage(message) {
      // Recorded before the author answers, so the message can be inspected even when the default
      // author throws.
      messages.push(message)
      return author.messageBox(message)
    },
    chooseFiles: async (wish) => author.files(wish),
    chooseSavePath: async (wish) => author.savePath(wish),
    hiddenPage() {
      throw new Error('There is no web')
    },
    // Looks the member up at each call, so a replacement made after the host was created counts.
    // As the function is async, the default's error arrives as a rejection.
    openHiddenPage: async (wanted) => host.hiddenPage(wanted),
    closeHiddenPages: async () => {},
    userAgent: async () => 'Mozilla/5.0',
    openOutside: async (target) => void openedOutside.push(target),
    registerLinkScheme: async (scheme) => void linkSchemes.push(scheme),
    onAllWindowsClosed: (listener) => allWindowsClosed.add(listener),
    onSystemEnd: (listener) => systemEnd.add(listener),
    relaunch(args = []) {
      relaunches.push(args)
      closeAll()
    },
    close: async () => closeAll(),
    endSystem: () => systemEnd.call(),
    sleep() {
      resumed.call()
    },
  }
  return host
}

/**
 * A window whose page a test plays. Values cross as they do in a browser: copied, and without what JSON
 * drops.
 */
export class MemoryWindow implements HostWindow {
  static #lastId = 0
  readonly id = `window-${++MemoryWindow.#lastId}`
  readonly painted = Promise.resolve()
  /** What the loaded page was sent, oldest first. */
  pushes: { channel: string; payload: unknown }[] = []
  url: string
  isFocused = false
  zoomFactor = 1
  reloads = 0
  readonly #wanted: WindowRequest
  readonly #left: () => void
  readonly #closed = new Listeners<[]>()
  readonly #focusChanged = new Listeners<[boolean]>()
  readonly #shortcut = new Listeners<[string]>()
  readonly #outsideLink = new Listeners<[string]>()
  #pageGone = new Listeners<[]>()
  #answer: RequestListener | undefined
  #isClosed = false

  constructor(wanted: WindowRequest, left: () => void) {
    this.#wanted = wanted
    this.#left = left
    this.url = ORIGIN + wanted.path
  }

  /** The page asks. */
  async request(channel: string, ...args: unknown[]): Promise<unknown> {
    if (!this.#answer) throw new Error('Nobody answers the requests of this window')
    const request = { channel, args: carried(args) as unknown[], url: this.url }
    return carried(await this.#answer(request))
  }

  /** The page is replaced by another, or by itself. */
  load(url = this.url) {
    // The lists are swapped before anyone is called: a listener added during the call belongs to
    // the new page, and those of the old page are heard just once. By then `url` and `pushes` are
    // already those of the new page.
    const gone = this.#pageGone
    this.#pageGone = new Listeners()
    this.pushes = []
    this.url = url
    gone.call()
  }

  /** The author closes the window; answers whether it closed. */
  async closeByAuthor(): Promise<boolean> {
    // Without a mayClose the result is undefined, not false, and the window closes.
    if ((await this.#wanted.mayClose?.()) === false) return false
    await this.close()
    return true
  }

  press(chord: string) {
    // A chord that was not asked for in the window's request reaches nobody.
    if (this.#wanted.shortcuts?.includes(chord)) this.#shortcut.call(chord)
  }

  follow(url: string) {
    this.#outsideLink.call(url)
  }

  focus(isFocused: boolean) {
    if (isFocused === this.isFocused) return
    this.isFocused = isFocused
    this.#focusChanged.call(isFocused)
  }

  onRequest(answer: RequestListener) {
    this.#answer = answer
  }
  push(channel: string, payload: unknown) {
    if (!this.#isClosed) this.pushes.push({ channel, payload: carried(payload) })
  }
  onPageGone(listener: () => void): Stop {
    return this.#pageGone.add(listener)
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
    this.focus(true)
  }
  async reload() {
    this.reloads++
    this.load()
  }
  async clearPageCache() {}
  async zoom(factor: number) {
    this.zoomFactor = factor
  }
  async close() {
    // Listeners for the page and the window run before the host drops the window, so during them
    // it is still in `windows`, except when closeAll has emptied the list.
    this.vanish()
    this.#left()
  }
  /** The window is gone, and its host knows. */
  vanish() {
    if (this.#isClosed) return
    // Set before any listener runs, so one that closes the window again does not start this over,
    // and pushes from then on are dropped. The page goes first, then the focus, and onClosed is
    // heard last.
    this.#isClosed = true
    this.load()
    this.focus(false)
    this.#closed.call()
  }
}

function carried(value: unknown): unknown {
  // Wrapped in an object so that undefined can cross as well: the key is dropped on the way, and
  // reading it afterwards gives undefined again.
  return (unpack(join(pack({ value }))) as { value: unknown }).value
}
