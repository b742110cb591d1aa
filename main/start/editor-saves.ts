import { z } from 'zod'
import type { FreezeReason } from '../../shared/device/index.ts'
import { answer, type Page } from '../ipc/index.ts'
import { accountRuntime, SAVE_BEFORE_CLOSE_MS, systemEnv } from '../runtime/index.ts'
import type { AppWindow } from '../shell/index.ts'
import { hasReadyPage } from './page-readiness.ts'

const readyInput = z.strictObject({ requestId: z.uuid(), saved: z.boolean() })

interface SaveWish {
  phase: 'prepare' | 'freeze' | 'save'
  /** What the windows show meanwhile. */
  reason: FreezeReason
}

interface SaveRequest {
  /** The pages that have not answered, each with the function that stops watching it. */
  waitingFor: Map<Page, () => void>
  settle(saved: boolean): void
}

/** Asks windows to save what their editors hold. The answer is false when one could not save in time. */
export class EditorSaves {
  readonly #open = new Map<string, SaveRequest>()

  /** Registered at every mount, since every account switch takes the account's handlers away. */
  registerHandlers(): void {
    answer('updateEditorsReady', readyInput, ({ requestId, saved }, { page }) => {
      this.#takeAnswer(requestId, page, saved)
    })
  }

  /** Before something ends them: they take no more input, until `resume` lets the author write on. */
  prepare(
    windows: readonly AppWindow[],
    { budgetMs = SAVE_BEFORE_CLOSE_MS, reason = 'close' }: { budgetMs?: number; reason?: FreezeReason } = {},
  ): Promise<boolean> {
    return this.#ask(windows, { phase: 'prepare', reason }, budgetMs)
  }

  /** While the author writes on. */
  save(windows: readonly AppWindow[], budgetMs: number): Promise<boolean> {
    return this.#ask(windows, { phase: 'save', reason: 'close' }, budgetMs)
  }

  #ask(windows: readonly AppWindow[], wish: SaveWish, budgetMs: number): Promise<boolean> {
    const pages = windows.filter(hasReadyPage).map((window) => window.currentPage())
    const requestId = systemEnv.uuid()
    const push = ({ phase, reason }: SaveWish) => {
      for (const page of pages) page.push('updatePrepareEditors', { requestId, phase, reason })
    }
    // Signed out there is nothing to write, so nothing to save, and nobody who could say so.
    if (pages.length === 0 || accountRuntime.userId === null) {
      if (wish.phase === 'prepare') push({ ...wish, phase: 'freeze' })
      return Promise.resolve(true)
    }
    return accountRuntime.withoutContext(
      () =>
        new Promise((resolve) => {
          const settle = (saved: boolean) => {
            clearTimeout(timer)
            for (const stopWatching of waitingFor.values()) stopWatching()
            this.#open.delete(requestId)
            resolve(saved)
          }
          const timer = setTimeout(() => settle(false), budgetMs)
          // What a page that has gone had not saved cannot be saved any more.
          const waitingFor = new Map(
            pages.map((page) => [page, page.onGone(() => this.#takeAnswer(requestId, page, true))]),
          )
          this.#open.set(requestId, { waitingFor, settle })
          push(wish)
        }),
    )
  }

  resume(windows: readonly AppWindow[]): void {
    const requestId = systemEnv.uuid()
    for (const window of windows)
      window.currentPage().push('updatePrepareEditors', { requestId, phase: 'resume', reason: 'close' })
  }

  #takeAnswer(requestId: string, page: Page, saved: boolean): void {
    const request = this.#open.get(requestId)
    const stopWatching = request?.waitingFor.get(page)
    if (!request || !stopWatching) return
    stopWatching()
    request.waitingFor.delete(page)
    if (!saved) request.settle(false)
    else if (request.waitingFor.size === 0) request.settle(true)
  }
}
