import type { DataChange } from '../../../shared/requests/index.ts'

/** The news of writes as a test tells them: `onDataChanged` is for the API object that it puts into the page. */
export function scriptedNews() {
  const listeners = new Set<(change: DataChange) => void>()
  return {
    listeners,
    onDataChanged: (listener: (change: DataChange) => void) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    tell: (projectId: string | null, ...kinds: DataChange['kinds']) => {
      for (const listener of listeners) listener({ projectId, kinds })
    },
  }
}
