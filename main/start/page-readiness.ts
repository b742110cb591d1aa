import type { Page } from '../ipc/index.ts'
import { accountRuntime } from '../runtime/index.ts'
import type { AppWindow } from '../shell/index.ts'

/** The account generation for which each page has said that it is there. */
const generations = new WeakMap<Page, number>()

export function markPageReady(page: Page): void {
  generations.set(page, accountRuntime.generation)
}

/**
 * A page is ready once it has asked which account it is for; only then can it hold anything of the author's.
 * One of an earlier account has saved already, and nothing that it says now is heard.
 */
export function hasReadyPage(window: AppWindow): boolean {
  return generations.get(window.currentPage()) === accountRuntime.generation
}
