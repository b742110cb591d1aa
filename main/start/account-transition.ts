import { z } from 'zod'
import type { DesktopHost } from '../../desktop/index.ts'
import { answer, noInput } from '../ipc/index.ts'
import {
  ACCOUNT_SWITCH_DEADLINE_MS,
  accountRuntime,
  dialogLanguage,
  logErrorMetadata,
  PAGE_READY_MS,
  type RuntimeLifecycle,
  runtimeAdmissionGate,
  systemEnv,
} from '../runtime/index.ts'
import type { AppWindow, AppWindows, AuthService } from '../shell/index.ts'
import { TEXTS } from '../texts/index.ts'
import { hasReadyPage, markPageReady } from './page-readiness.ts'

const LEASE_POLL_MS = 50

/** The open save request of one window. */
interface Acknowledgement {
  requestId: string
  finish(saved: boolean): void
  /** The window's page has said that it is there. */
  ready(): void
}

interface TransitionSteps {
  host: DesktopHost
  windows: AppWindows
  auth: Pick<AuthService, 'getCurrentUserId' | 'onAuthStateChanged' | 'waitForAuthPersistence'>
  lifecycle: () => RuntimeLifecycle
  /** Takes back a quit that waits for work to end: the switch is about to end it. */
  stayOpen: () => void
  replaceRuntime: (nextUserId: string | null) => Promise<void>
  activateRuntime: () => void
}

/**
 * Replaces the whole account runtime when somebody else signs in or the author signs out. Everything typed
 * is saved first, then the old runtime goes down in order, and only a new identity that is safely on disk
 * gets the next one. If a step fails nothing is removed, and the workspace stays locked until a restart.
 */
export class AccountTransition {
  readonly #steps: TransitionSteps
  readonly #acknowledgements = new Map<string, Acknowledgement>()
  #pending: Promise<void> | undefined
  #hasFailed = false

  constructor(steps: TransitionSteps) {
    this.#steps = steps
  }

  /** While a switch is under way neither a window closes nor does the program quit. */
  get isPending(): boolean {
    return this.#pending !== undefined
  }

  /** Resolves when no switch is under way, whether it succeeded or not. */
  async whenSettled(): Promise<void> {
    while (this.#pending) await this.#pending
  }

  install(): void {
    this.#registerHandlers()
    const { auth } = this.#steps
    auth.onAuthStateChanged((userId) => this.#switchTo(userId))
    // Whoever signed in or out while the first account was being mounted was not heard.
    this.#switchTo(auth.getCurrentUserId())
  }

  #switchTo(userId: string | null): void {
    if (!accountRuntime.beginChange(userId)) return
    const switching = accountRuntime
      .withoutContext(() => this.#finish())
      .catch(async (error: unknown) => {
        this.#hasFailed = true
        logErrorMetadata('[account-runtime] Account transition stopped', error)
        await this.#showFailure()
      })
      .finally(() => {
        // The next switch can begin while the windows still reload for this one.
        if (this.#pending === switching) this.#pending = undefined
      })
    this.#pending = switching
  }

  async #finish(): Promise<void> {
    const { auth, lifecycle, stayOpen, replaceRuntime, activateRuntime, windows } = this.#steps
    stayOpen()
    await this.#flushEditors()
    await drain(lifecycle())
    await auth.waitForAuthPersistence()

    const nextUser = auth.getCurrentUserId()
    const assertSameUser = () => {
      if (auth.getCurrentUserId() !== nextUser) throw new Error('ACCOUNT_CHANGED_DURING_SWITCH')
    }
    accountRuntime.replace(nextUser)
    await accountRuntime.run(() => replaceRuntime(nextUser))
    assertSameUser()
    await Promise.all(windows.all.map((window) => window.host.clearPageCache()))
    assertSameUser()
    accountRuntime.finishChange()
    accountRuntime.run(() => activateRuntime())
    await Promise.all(windows.all.map((window) => window.host.reload()))
  }

  /** Resolves when every window has saved; one that cannot fails the whole. */
  async #flushEditors(): Promise<void> {
    await Promise.all(this.#steps.windows.all.map((window) => this.#flush(window)))
  }

  /**
   * A page that is ready is waited for without a deadline: it answers when its editors are saved, and after
   * a failed save it leaves it to the author to try again. One that is still loading, or that takes the place
   * of one that was lost, has to say in time that it is there, and then hears of the request.
   */
  #flush(window: AppWindow): Promise<void> {
    const { id } = window.host
    return new Promise((resolve, reject) => {
      const requestId = systemEnv.uuid()
      let timer: NodeJS.Timeout | undefined
      let stopWatchingPage = () => {}
      const ready = () => clearTimeout(timer)
      const watchPage = () => {
        ready()
        if (!hasReadyPage(window)) timer = setTimeout(() => finish(false), PAGE_READY_MS)
        stopWatchingPage = window.currentPage().onGone(watchPage)
      }
      const finish = (saved: boolean) => {
        ready()
        stopWatchingPage()
        stopWatchingWindow()
        this.#acknowledgements.delete(id)
        if (saved) resolve()
        else reject(new Error('ACCOUNT_EDITOR_SAVE_FAILED'))
      }
      const stopWatchingWindow = window.host.onClosed(() => finish(false))
      this.#acknowledgements.set(id, { requestId, finish, ready })
      watchPage()
      window.currentPage().push('authAccountChanging', { requestId })
    })
  }

  #registerHandlers(): void {
    answer('authAccountRendererReady', noInput, (_input, { page }) => {
      const { userId, generation } = accountRuntime
      // It will get nothing else, so it never holds anything that would have to be saved.
      if (this.#hasFailed) return { requestId: null, userId, generation, isLocked: true }
      markPageReady(page)
      const acknowledgement = this.#acknowledgements.get(page.windowId)
      acknowledgement?.ready()
      return { requestId: acknowledgement?.requestId ?? null, userId, generation }
    })
    const savedInput = z.strictObject({ requestId: z.uuid(), saved: z.boolean() })
    answer('authAccountEditorsSaved', savedInput, ({ requestId, saved }, { page }) => {
      const acknowledgement = this.#acknowledgements.get(page.windowId)
      if (acknowledgement?.requestId === requestId) acknowledgement.finish(saved)
      return { ok: true as const }
    })
  }

  async #showFailure(): Promise<void> {
    const { host, windows } = this.#steps
    const copy = TEXTS[dialogLanguage(host.locale)].accountSwitch
    await host.showMessage({ kind: 'error', ...copy }, windows.all.at(0)?.host).catch(() => {})
  }
}

/** Work that was cancelled gives its leases back a little later; the next account waits for the last one. */
async function drain(lifecycle: RuntimeLifecycle): Promise<void> {
  const deadline = systemEnv.monotonic() + ACCOUNT_SWITCH_DEADLINE_MS
  const result = await lifecycle.prepareForExit({
    reason: 'account-switch',
    activeWorkPolicy: 'cancel',
    deadlineMs: ACCOUNT_SWITCH_DEADLINE_MS,
  })
  while (result.status === 'closed' && runtimeAdmissionGate.countLeases() > 0) {
    if (systemEnv.monotonic() >= deadline) break
    await systemEnv.sleep(LEASE_POLL_MS)
  }
  if (result.status !== 'closed' || runtimeAdmissionGate.countLeases() > 0) {
    throw new Error('ACCOUNT_RUNTIME_DRAIN_FAILED')
  }
}
