/** A value that changes while the author types: only what shows it is drawn anew, never the page around it. */
export interface ValueStore<Value> {
  getSnapshot: () => Value
  subscribe: (listener: () => void) => () => void
  set: (value: Value) => void
}

export function createValueStore<Value>(initial: Value): ValueStore<Value> {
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
