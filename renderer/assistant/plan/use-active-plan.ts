/*
 * Binds one plan store, shared by all users of the hook, to React. Another session id makes
 * another subscribe function, so React subscribes anew.
 */
import { useCallback, useSyncExternalStore } from 'react'
import { quillVane } from '../../shell/index.ts'
import { type ActivePlanSnapshot, createActivePlanStore, NO_PLAN } from './active-plan-store.ts'

const activePlanStore = createActivePlanStore({
  get: (sessionId) => quillVane.getActivePlan({ sessionId }),
  subscribeChanged: (listener) => quillVane.onActivePlanChanged(listener),
})

export function useActivePlan(sessionId: string | null): ActivePlanSnapshot {
  const subscribe = useCallback(
    (listener: () => void) => {
      if (sessionId === null) return () => {}
      // Has to come before subscribe, which adds the listener to nothing when the session has no
      // entry.
      activePlanStore.ensureSession(sessionId)
      return activePlanStore.subscribe(sessionId, listener)
    },
    [sessionId],
  )
  return useSyncExternalStore(subscribe, () =>
    sessionId === null ? NO_PLAN : activePlanStore.getSnapshot(sessionId),
  )
}
