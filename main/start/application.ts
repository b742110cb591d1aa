import type { DesktopHost } from '../../desktop/index.ts'
import type { FreezeReason } from '../../shared/device/index.ts'
import {
  type AssistantQuitCoordinator,
  authorLanguage,
  QUIT_QUIESCE_DEADLINE_MS,
  type RuntimeLifecycle,
  systemEnv,
} from '../runtime/index.ts'
import type { AppWindow, AppWindows } from '../shell/index.ts'
import { TEXTS } from '../texts/index.ts'
import type { AccountTransition } from './account-transition.ts'
import type { EditorSaves } from './editor-saves.ts'

/** How long editors may take to save when the system ends the program: it will not wait for long. */
const SYSTEM_END_SAVE_MS = 2000
/** How long a write into an author's text waits for the words that editors have not handed over yet. */
const WRITE_SAVE_MS = 2000
/** Windows that are lost again sooner than this do not come back. */
const COMEBACK_PAUSE_MS = 60_000

interface Parts {
  host: DesktopHost
  windows: AppWindows
  editors: EditorSaves
  transition: Pick<AccountTransition, 'isPending' | 'whenSettled'>
  lifecycle: () => RuntimeLifecycle | undefined
  /** Ends the process. */
  exit: (status: number) => void
}

/** The application as a whole: when its windows may close, and how it quits. */
export class Application {
  readonly #parts: Parts
  #quitCoordinator: AssistantQuitCoordinator | undefined
  #asking: Promise<boolean> | undefined
  #ending: Promise<void> | undefined
  #isEnding = false
  #isWithoutWindows = false
  /** Something holds all windows still, and will end the program itself. */
  #isFrozen = false
  /** What would have ended the program meanwhile. */
  #missedEnd: (() => Promise<void>) | undefined
  /** When a window was last opened in place of the lost ones. */
  #comebackAt = -Infinity

  constructor(parts: Parts) {
    this.#parts = parts
  }

  /** Each mounted account brings its own; between two accounts there is none, and nothing is asked. */
  setQuitCoordinator(coordinator: AssistantQuitCoordinator | undefined): void {
    this.#quitCoordinator = coordinator
  }

  /** Takes back a quit that waits for the assistant. */
  stayOpen(): void {
    this.#quitCoordinator?.stopWaiting()
  }

  /** It ends whatever happens now, so what fails on the way is no failure any more. */
  get isEnding(): boolean {
    return this.#isEnding
  }

  /** It is on its way out: whoever starts the program again finds no window here that stays. */
  get isLeaving(): boolean {
    const isForced = this.#quitCoordinator?.getState() === 'forcing'
    return this.#isEnding || this.#isQuitting || this.#isWithoutWindows || this.#isFrozen || isForced
  }

  async openWindow(path?: string): Promise<AppWindow> {
    const window: AppWindow = await this.#parts.windows.createWindow({
      path,
      mayClose: () => this.#mayClose(window),
    })
    return window
  }

  async #mayClose(window: AppWindow): Promise<boolean> {
    if (this.#isFrozen) return false
    return this.#isQuitting || this.#mayEnd([window], 'window-close')
  }

  /** Listens to whatever can end the program; called once, before there is a window that could close. */
  registerWindowLifecycle(): void {
    const { host } = this.#parts
    host.onAllWindowsClosed(() => void this.#quitWithoutWindows())
    host.onSystemEnd(() => void this.#endNow())
  }

  /**
   * A browser that died for good takes the windows with it, even while nothing may quit and before anybody was
   * asked. An author who then wants to stay gets a window back.
   */
  async #quitWithoutWindows(): Promise<void> {
    if (this.#isFrozen) {
      this.#missedEnd ??= () => this.#quitWithoutWindows()
      return
    }
    this.#isWithoutWindows = true
    await this.#parts.transition.whenSettled()
    await this.quit()
    if (this.#isEnding) return
    // A browser that cannot live would otherwise be started for ever.
    const lastComeback = this.#comebackAt
    this.#comebackAt = systemEnv.monotonic()
    await (this.#comebackAt - lastComeback < COMEBACK_PAUSE_MS ? this.#endNow() : this.openWindow())
    this.#isWithoutWindows = false
  }

  /** Quits unless the author has a reason not to. Whoever asks again meanwhile gets the same answer. */
  async quit(): Promise<void> {
    if (this.#isFrozen) return
    if (!this.#isQuitting) {
      this.#asking ??= this.#mayEnd(this.#parts.windows.all, 'before-quit').finally(() => {
        this.#asking = undefined
      })
      if (!(await this.#asking)) return
    }
    await this.#end()
  }

  /** The shutdown is done: nobody is asked any more. */
  get #isQuitting(): boolean {
    return this.#quitCoordinator?.getState() === 'quitting'
  }

  /** Saves what the windows hold and asks whoever has a say; windows that stay take input again. */
  async #mayEnd(windows: readonly AppWindow[], boundary: 'window-close' | 'before-quit'): Promise<boolean> {
    const { transition, editors } = this.#parts
    if (transition.isPending || !(await this.saveEditors(windows))) return false
    // While the editors saved, somebody may have signed out.
    const mayEnd =
      !transition.isPending && ((await this.#quitCoordinator?.requestQuit(boundary))?.proceed ?? true)
    if (!mayEnd && !this.#isQuitting) editors.resume(windows)
    return mayEnd
  }

  /** The system does not ask and does not wait: save, shut down in order, go. */
  async #endNow(): Promise<void> {
    if (this.#isFrozen) {
      this.#missedEnd = () => this.#endNow()
      return
    }
    this.#isEnding = true
    const { windows, editors, lifecycle } = this.#parts
    await editors.prepare(windows.all, { budgetMs: SYSTEM_END_SAVE_MS })
    await lifecycle()?.prepareForExit({
      reason: 'quit',
      activeWorkPolicy: 'cancel',
      deadlineMs: QUIT_QUIESCE_DEADLINE_MS,
    })
    await this.#end()
  }

  #end(): Promise<void> {
    this.#isEnding = true
    this.#ending ??= this.#parts.host.close().finally(() => this.#parts.exit(0))
    return this.#ending
  }

  /**
   * Saves what every window holds and holds them all still, for something that ends the program by itself: until `thaw` no
   * window closes and nothing quits. False, with everything as it was, when a window cannot save.
   */
  async freeze(reason: FreezeReason): Promise<boolean> {
    const { transition, editors, windows } = this.#parts
    if (this.isLeaving || transition.isPending) return false
    this.#isFrozen = true
    if (await editors.prepare(windows.all, { reason })) return true
    this.thaw()
    return false
  }

  thaw(): void {
    this.#isFrozen = false
    this.#parts.editors.resume(this.#parts.windows.all)
    const missed = this.#missedEnd
    this.#missedEnd = undefined
    void missed?.()
  }

  /** Brings what was typed last into the documents, as far as that can be had now; the author writes on. */
  async handOverTyped(): Promise<void> {
    const { windows, editors } = this.#parts
    await editors.save(windows.all, WRITE_SAVE_MS)
  }

  /** Whether the windows may go; text that could not be saved is left to the author's decision. */
  async saveEditors(windows: readonly AppWindow[] = this.#parts.windows.all): Promise<boolean> {
    const { host, editors } = this.#parts
    if (await editors.prepare(windows)) return true
    const copy = TEXTS[authorLanguage(host.locale)].unsaved
    const answer = await host
      .showMessage({ kind: 'warning', ...copy, defaultButton: 0, cancelButton: 0 }, windows.at(0)?.host)
      .catch(() => 0)
    if (answer === 1) return true
    editors.resume(windows)
    return false
  }
}
