/** A number that changes while the author types: only what shows it is drawn anew, never the page around it. */
export interface NumberStore {
  getSnapshot: () => number
  subscribe: (listener: () => void) => () => void
  set: (value: number) => void
}

export function createNumberStore(initial = 0): NumberStore {
  let value = initial
  let listeners: readonly (() => void)[] = []
  return {
    getSnapshot: () => value,
    subscribe(listener) {
      listeners = [...listeners, listener]
      return () => {
        listeners = listeners.filter((other) => other !== listener)
      }
    },
    set(next) {
      if (next === value) return
      value = next
      for (const listener of listeners) listener()
    },
  }
}

export const createCaretWordIndexStore = createNumberStore
