/*
 * Reads the theme name from the document root and reports its changes, through one observer shared
 * by all listeners.
 */
import { THEME_ATTRIBUTE } from './attributes.ts'

const listeners = new Set<() => void>()
let observer: MutationObserver | undefined

/** Calls the listener whenever the document root gets another theme. Returns what ends that. */
export function subscribeRootNameAttr(listener: () => void): () => void {
  listeners.add(listener)
  if (!observer && typeof MutationObserver !== 'undefined') {
    observer = new MutationObserver(() => {
      // Iterates over a copy, so listeners may come and go meanwhile.
      for (const notify of Array.from(listeners)) notify()
    })
    observer.observe(document.documentElement, { attributes: true, attributeFilter: [THEME_ATTRIBUTE] })
  }
  return () => {
    listeners.delete(listener)
    // The last listener to leave drops the observer; the next subscription creates another.
    if (listeners.size > 0) return
    observer?.disconnect()
    observer = undefined
  }
}

export function rootThemeName(): string | undefined {
  return document.documentElement.getAttribute(THEME_ATTRIBUTE) ?? undefined
}
