import type { Page } from '../ipc/index.ts'
import type { AppWindow } from '../shell/index.ts'

const ready = new WeakSet<Page>()

/** A page is ready once it has asked which account it is for; only then can it hold anything of the author's. */
export function markPageReady(page: Page): void {
  ready.add(page)
}

export function hasReadyPage(window: AppWindow): boolean {
  return ready.has(window.currentPage())
}
