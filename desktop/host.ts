/**
 * What the application may ask of the desktop it runs on. Everything that knows a browser, a pipe or a
 * protocol stays behind this contract, so that another shell, or the one in memory that tests use, can
 * take its place.
 */
export interface DesktopHost {
  /** The language the desktop speaks, as a BCP 47 tag. */
  readonly locale: string
  /** Windows that are open now, oldest first. */
  readonly windows: readonly HostWindow[]
  /** Throws when the master key is damaged. */
  readonly secrets: Secrets
  readonly power: Power

  /** Resolves once the page has been asked for; `HostWindow.painted` tells when it can be seen. */
  openWindow(wanted: WindowRequest): Promise<HostWindow>
  /** Answers the index of the chosen button. Stands in `over`, or in a small window of its own. */
  showMessage(message: MessageBox, over?: HostWindow): Promise<number>
  /** Answers the chosen paths, none when the author cancelled. */
  chooseFiles(wish: FileChoice, over?: HostWindow): Promise<string[]>
  /** Answers a path to write to, before any content exists; an existing file stays untouched. */
  chooseSavePath(wish: SaveChoice, over?: HostWindow): Promise<string | undefined>
  /** Opens a page of the open web that nobody sees. There is one at a time: while it is open, a second is refused. */
  openHiddenPage(wanted: HiddenPageRequest): Promise<HiddenPage>
  /** Ends what stands behind hidden pages, an open one included. The next one starts it anew. */
  closeHiddenPages(): Promise<void>
  /** How the author's browser calls itself to servers. Rejects while no window is open. */
  userAgent(): Promise<string>
  /** Hands an address or a folder to the system. Rejects when the system cannot open it. */
  openOutside(target: string): Promise<void>
  /** Makes `scheme:` links start this program; a later start then carries the link as an argument. */
  registerLinkScheme(scheme: string): Promise<void>

  /** Called when no window is left, because the last one closed. */
  onAllWindowsClosed(listener: () => void): Stop
  /** Called when the system tells the program to end (a signal, a logout): nobody is asked any more. */
  onSystemEnd(listener: () => void): Stop

  /** Starts the program anew and ends this process at once, without asking anybody. */
  relaunch(args?: readonly string[]): void
  /** Closes every window and the shell behind them without asking. The process itself goes on. */
  close(): Promise<void>
}

/** Undoes a registration; a second call does nothing. */
export type Stop = () => void

export interface WindowRequest {
  /** Where the page begins, below the private origin: '/' or '/gallery.html'. */
  path: string
  size: Size
  smallest: Size
  /**
   * Key chords that the window keeps for the program; a page never acts on them. 'Mod+0' names the character
   * and 'Mod+Digit0' the place of the key. Mod is Command on macOS and Control elsewhere; the modifiers stand
   * in the order Mod, Ctrl or Meta, Alt, Shift.
   */
  shortcuts?: readonly string[]
  /** Asked before the author closes the window; it stays open unless the answer is true. */
  mayClose?: () => Promise<boolean>
}

export interface HostWindow {
  readonly id: string
  readonly isFocused: boolean
  /** Resolves at the first paint of the first page. */
  readonly painted: Promise<void>
  /** Answers every request of the page that is loaded now. */
  onRequest(answer: RequestListener): void
  /** Sends one message to the loaded page; a page that is just being replaced does not get it. */
  push(channel: string, payload: unknown): void
  /**
   * Called once for the page that is loaded now, when it is gone: closed, crashed or replaced. Register it
   * before the first `await` of a request, while the page that asked is certainly there.
   */
  onPageGone(listener: () => void): Stop
  onClosed(listener: () => void): Stop
  onFocusChange(listener: (isFocused: boolean) => void): Stop
  onShortcut(listener: (chord: string) => void): Stop
  /** A link or a navigation that would leave the application; the page stays where it is. */
  onOutsideLink(listener: (url: string) => void): Stop
  bringToFront(): Promise<void>
  reload(): Promise<void>
  clearPageCache(): Promise<void>
  zoom(factor: number): Promise<void>
  readonly zoomFactor: number
  /** Closes without asking. */
  close(): Promise<void>
}

export interface HiddenPageRequest {
  /** Host and port of the one way out for everything that the page asks for. */
  proxy: string
  /** Asked before each request of the page and of its frames; it may wait. */
  mayLoad(request: HiddenPageLoad): Promise<boolean>
}

export interface HiddenPageLoad {
  url: string
  /** What it is for, such as 'document', 'script' or 'image'. */
  type: string
  /** The page itself, not a part of it and no frame. */
  isPage: boolean
  /** Of documents alone: resolves when the server has answered, or when nobody waits for it any longer. */
  answered: Promise<void>
}

/** It has cookies and storage of its own, which go with it. Every call rejects once it has crashed or was closed. */
export interface HiddenPage {
  /** Resolves once something of the new page is there; rejects when nothing comes. */
  visit(url: string): Promise<void>
  /** What the server said with the page that is there now. */
  readonly status: number | undefined
  /** Nothing is under way to the page. */
  readonly isQuiet: boolean
  /** Runs out of reach of the page's own scripts. Undefined also when the page was just replaced. */
  evaluate(expression: string): Promise<unknown>
  close(): Promise<void>
}

export interface Size {
  width: number
  height: number
}

export interface PageRequest {
  channel: string
  args: unknown[]
  /** The address of the page that asked. */
  url: string
}

/** Values may hold `Uint8Array`s at any depth; a rejection reaches the page as an error with its message. */
export type RequestListener = (request: PageRequest) => Promise<unknown>

export interface MessageBox {
  kind?: 'info' | 'warning' | 'error'
  title?: string
  message: string
  detail?: string
  buttons: readonly string[]
  /** The first when left out. */
  defaultButton?: number
  /** What Escape or closing the box means; the default button when left out. */
  cancelButton?: number
}

export interface FileChoice {
  title?: string
  several?: boolean
  /** Without their dots. */
  extensions?: readonly string[]
}

export interface SaveChoice {
  title?: string
  suggestedName: string
  extension?: string
}

export interface Secrets {
  /**
   * Resolves when the key is at hand, or is not to be had for now because the author has not unlocked the key
   * store. Until there is a key, `encrypt` and `decrypt` throw; each attempt asks for it anew.
   */
  readonly opened: Promise<void>
  /** Where the master key lies: in the system's key store, or in an owner-only file apart from the data. */
  readonly keptIn: 'key-store' | 'file'
  encrypt(text: string): Uint8Array
  /** Throws when the bytes were changed or were encrypted under another key. */
  decrypt(bytes: Uint8Array): string
}

export interface Power {
  readonly isOnBattery: boolean
  /** The machine has slept. */
  onResume(listener: () => void): Stop
}

/** What the program supplies for its pages. */
export interface PageSource {
  /** The files of the private origin. */
  page(path: string, method: string): Promise<PageAnswer>
  /** The files behind the media scheme. */
  media(url: URL, method: string): Promise<PageAnswer>
}

export interface PageAnswer {
  status: number
  headers?: Record<string, string>
  body?: Uint8Array
}
