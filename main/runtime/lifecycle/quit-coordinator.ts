import { fillCopy, TEXTS } from '../../texts/index.ts'
import { dialogLanguage } from '../language.ts'
import { QUIT_IDLE_CHECK_MS, QUIT_QUIESCE_DEADLINE_MS } from './limits.ts'
import type { PrepareForExitInput, PrepareForExitResult } from './runtime-lifecycle.ts'

export type QuitAnswer = 'quit' | 'wait' | 'cancel'
type QuitState = 'idle' | 'prompting' | 'waiting_idle' | 'forcing' | 'quitting'

interface QuitCoordinatorDeps {
  /** Conversations with a run that a quit would interrupt. */
  getActiveSessionCount(): number
  showMessageBox(input: { affectedSessionCount: number }): Promise<QuitAnswer>
  prepareForExit(input: Omit<PrepareForExitInput, 'reason'>): Promise<PrepareForExitResult>
  /**
   * Saves what every window holds: the question may have come from one of several, and whoever waited has
   * written on. False keeps the program open.
   */
  saveEditors?(): Promise<boolean>
  /** Asks the application to quit. */
  quit(): void
  shutdownDeadlineMs?: number
  /** Calls `check` again and again, without keeping the process alive; the result stops it. */
  scheduleIdleCheck?(check: () => void): () => void
}

/**
 * Asked by everything that would end the program. While the assistant works the author decides: quit
 * anyway, wait for it, or go on. A boundary may take its default action only when the answer says so.
 */
export class AssistantQuitCoordinator {
  readonly #deps: QuitCoordinatorDeps
  #state: QuitState = 'idle'
  #pendingPrompt: Promise<{ proceed: boolean }> | undefined
  #pendingShutdown: Promise<void> | undefined
  #stopIdleCheck: (() => void) | undefined

  constructor(deps: QuitCoordinatorDeps) {
    this.#deps = deps
  }

  getState(): QuitState {
    return this.#state
  }

  async requestQuit(boundary: 'before-quit' | 'window-close'): Promise<{ proceed: boolean }> {
    switch (this.#state) {
      case 'quitting':
        return { proceed: true }
      case 'forcing':
        await this.#pendingShutdown
        return { proceed: this.getState() === 'quitting' }
      case 'waiting_idle':
        return { proceed: false }
      case 'prompting':
        return this.#pendingPrompt ?? { proceed: false }
      case 'idle':
        break
    }
    if (this.#activeSessionCount() <= 0) {
      if (boundary === 'before-quit') await this.runShutdown({ quitAfterwards: false })
      return { proceed: true }
    }
    this.#pendingPrompt = this.prompt().finally(() => {
      this.#pendingPrompt = undefined
    })
    return this.#pendingPrompt
  }

  async prompt(): Promise<{ proceed: boolean }> {
    this.#state = 'prompting'
    const answer = await this.#ask()
    if (answer === 'cancel') {
      this.#state = 'idle'
    } else if (answer === 'wait') {
      this.#state = 'waiting_idle'
      this.startIdleCheck()
      // The last run may have ended while the question stood.
      this.onRunsChanged()
    } else {
      await this.#saveAndQuit()
    }
    return { proceed: false }
  }

  /** A question that cannot be asked must not keep the program from ending. */
  async #ask(): Promise<QuitAnswer> {
    try {
      return await this.#deps.showMessageBox({ affectedSessionCount: this.#activeSessionCount() })
    } catch {
      return 'quit'
    }
  }

  /** Runs of a database that cannot be read, because it is closed already, no longer count. */
  #activeSessionCount(): number {
    try {
      return this.#deps.getActiveSessionCount()
    } catch {
      return 0
    }
  }

  onRunsChanged(): void {
    if (this.#state !== 'waiting_idle' || this.#activeSessionCount() > 0) return
    this.stopIdleCheck()
    void this.#saveAndQuit()
  }

  #saveAndQuit(): Promise<void> {
    this.#state = 'forcing'
    const saveFirst = async () => {
      const isSaved = (await this.#deps.saveEditors?.().catch(() => true)) ?? true
      if (isSaved) await this.runShutdown({ quitAfterwards: true })
      else this.#state = 'idle'
    }
    this.#pendingShutdown = saveFirst()
    return this.#pendingShutdown
  }

  /** For an author who did not wait to quit after all, but went on with something else. */
  stopWaiting(): void {
    if (this.#state !== 'waiting_idle') return
    this.stopIdleCheck()
    this.#state = 'idle'
  }

  startIdleCheck(): void {
    this.stopIdleCheck()
    this.#stopIdleCheck = this.#deps.scheduleIdleCheck?.(() => this.onRunsChanged())
  }

  stopIdleCheck(): void {
    this.#stopIdleCheck?.()
    this.#stopIdleCheck = undefined
  }

  /** Whatever the shutdown answers, the quit goes on; the lifecycle has logged what failed. */
  async runShutdown({ quitAfterwards }: { quitAfterwards: boolean }): Promise<void> {
    const shutdown = this.#deps.prepareForExit({
      activeWorkPolicy: 'cancel',
      deadlineMs: this.#deps.shutdownDeadlineMs ?? QUIT_QUIESCE_DEADLINE_MS,
    })
    await shutdown.catch(() => {})
    this.#state = 'quitting'
    if (quitAfterwards) this.#deps.quit()
  }
}

export function scheduleQuitIdleCheck(check: () => void): () => void {
  const timer = setInterval(check, QUIT_IDLE_CHECK_MS)
  timer.unref()
  return () => clearInterval(timer)
}

/** The buttons stand in the order quit, wait, cancel. */
export function assistantQuitDialogCopy(locale: string, affectedSessionCount: number) {
  const copy = TEXTS[dialogLanguage(locale)].quit
  return { ...copy, message: fillCopy(copy.message, { count: affectedSessionCount }) }
}
