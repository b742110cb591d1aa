import { z } from 'zod'
import { answer, type Page } from '../ipc/index.ts'
import { accountRuntime, SAVE_BEFORE_CLOSE_MS, systemEnv } from '../runtime/index.ts'
import type { AppWindow } from '../shell/index.ts'
import { hasReadyPage } from './page-readiness.ts'

const readyInput = z.strictObject({ requestId: z.uuid(), saved: z.boolean() })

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
  prepare(windows: readonly AppWindow[], budgetMs = SAVE_BEFORE_CLOSE_MS): Promise<boolean> {
    return this.#ask(windows, 'prepare', budgetMs)
  }

  /** While the author writes on. */
  save(windows: readonly AppWindow[], budgetMs: number): Promise<boolean> {
    return this.#ask(windows, 'save', budgetMs)
  }

  #ask(windows: readonly AppWindow[], phase: 'prepare' | 'save', budgetMs: number): Promise<boolean> {
    const pages = windows.filter(hasReadyPage).map((window) => window.currentPage())
    // Signed out there is nothing to write, so nothing to save, and nobody who could say so.
    if (pages.length === 0 || accountRuntime.userId === null) return Promise.resolve(true)
    const requestId = systemEnv.uuid()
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
          for (const page of pages) page.push('updatePrepareEditors', { requestId, phase })
        }),
    )
  }

  resume(windows: readonly AppWindow[]): void {
    const requestId = systemEnv.uuid()
    for (const window of windows)
      window.currentPage().push('updatePrepareEditors', { requestId, phase: 'resume' })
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
