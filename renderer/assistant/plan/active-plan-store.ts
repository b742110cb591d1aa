import type { ActivePlan } from '../../../shared/assistant/index.ts'
import { createLatestOnlyFetcher } from '../../shell/index.ts'

/** What is known of the plan by which a conversation writes. Another object only when an answer has come. */
export interface ActivePlanSnapshot {
  projection: ActivePlan | null
  /** The last one that there was; it stays when the plan ends. */
  lastKnown: ActivePlan | null
  /** The batch of the latest plan that was made while somebody watched. */
  arrival: string | null
}

interface ActivePlanClient {
  get: (sessionId: string) => Promise<ActivePlan | null>
  subscribeChanged: (listener: (change: { sessionId: string }) => void) => () => void
}

export const NO_PLAN: ActivePlanSnapshot = { projection: null, lastKnown: null, arrival: null }

interface Entry {
  snapshot: ActivePlanSnapshot
  /** There was an answer: what comes now is news. */
  isSettled: boolean
  listeners: Set<() => void>
  refresh: () => Promise<unknown>
}

/** The writing plans of all conversations that somebody has looked at, each read anew whenever it changes. */
export function createActivePlanStore(client: ActivePlanClient) {
  const entries = new Map<string, Entry>()

  function apply(entry: Entry, projection: ActivePlan | null): void {
    const { snapshot, isSettled, listeners } = entry
    const isArrival = isSettled && projection !== null && projection.batchId !== snapshot.projection?.batchId
    entry.snapshot = {
      projection,
      lastKnown: projection ?? snapshot.lastKnown,
      arrival: isArrival ? projection.batchId : snapshot.arrival,
    }
    entry.isSettled = true
    for (const listener of listeners) listener()
  }

  return {
    /** Begins to follow the plan of this conversation. */
    ensureSession(sessionId: string): void {
      if (entries.has(sessionId)) return
      if (entries.size === 0)
        client.subscribeChanged((change) => void entries.get(change.sessionId)?.refresh())
      const entry: Entry = {
        snapshot: NO_PLAN,
        isSettled: false,
        listeners: new Set(),
        // A failed read is made up for by the next change.
        refresh: createLatestOnlyFetcher(
          () => client.get(sessionId),
          (projection) => apply(entry, projection),
        ),
      }
      entries.set(sessionId, entry)
      void entry.refresh()
    },
    subscribe(sessionId: string, listener: () => void): () => void {
      const listeners = entries.get(sessionId)?.listeners
      listeners?.add(listener)
      return () => void listeners?.delete(listener)
    },
    getSnapshot: (sessionId: string): ActivePlanSnapshot => entries.get(sessionId)?.snapshot ?? NO_PLAN,
  }
}
