import { useSyncExternalStore } from 'react'

/** A width that is measured, not set: what cannot be one is ignored, and only a change is told. */
export function createMainContentWidthStore(initialWidth: number) {
  let width = initialWidth
  const listeners = new Set<() => void>()
  return {
    getSnapshot: () => width,
    subscribe: (listener: () => void) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    setWidth: (next: number) => {
      if (next <= 0 || next === width) return
      width = next
      for (const listener of listeners) listener()
    },
  }
}

export const mainContentWidthStore = createMainContentWidthStore(globalThis.innerWidth)

/** The width of the main area in CSS pixels, or what `select` makes of it: only a change of that draws anew. */
export function useMainContentWidth(): number
export function useMainContentWidth<Value>(select: (width: number) => Value): Value
export function useMainContentWidth(select: (width: number) => unknown = (width) => width): unknown {
  return useSyncExternalStore(mainContentWidthStore.subscribe, () =>
    select(mainContentWidthStore.getSnapshot()),
  )
}
