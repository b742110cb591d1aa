import { useEffect } from 'react'
import { create } from 'zustand'
import type { SyncHealthSnapshot } from '../../../shared/sync/health.ts'
import { useAuthStore } from '../account/auth-store.ts'
import { quillVane } from '../quill-vane.ts'
import { useAppPreferencesStore } from '../stores/app-preferences-store.ts'
import { useAppStore } from '../stores/app-store.ts'
import { followCloudSyncSwitch } from '../stores/cloud-sync-switch.ts'
import { feedbackDeadline, nextSyncFeedback, NO_FEEDBACK, type SyncFeedback } from './sync-feedback.ts'

interface SyncHealthState {
  snapshot: SyncHealthSnapshot | null
  /** The latest snapshot could not be had. */
  error: boolean
  feedback: SyncFeedback
  /** A page says how the first sync goes, and nobody has to hear it twice. */
  isToldOnPage: boolean
}

interface SyncHealthActions {
  /** Asks the cloud for the figures only where they are shown. */
  refresh: (options?: { refreshResources: boolean }) => Promise<void>
  /** Lets everything that was given up begin again. */
  retry: () => Promise<void>
  /** What only time changes. */
  advanceFeedback: () => void
  dismissCompletion: () => void
  /** The author has just switched sync on. */
  beginActivation: () => void
  clear: () => void
}

const NOTHING = { snapshot: null, error: false, feedback: NO_FEEDBACK }

const lacksRoom = (snapshot: SyncHealthSnapshot | null) =>
  snapshot?.failures.some(({ reason }) => reason === 'storage-limit') ?? false

const ownerOf = () => useAuthStore.getState().user?.id

/** How cloud sync stands, as the main process last said it. */
export const useSyncHealthStore = create<SyncHealthState & SyncHealthActions>()((set, get) => {
  /** Moves on whenever what is on its way belongs to nobody any more. */
  let generation = 0

  async function take(ask: () => Promise<SyncHealthSnapshot>): Promise<void> {
    const owner = ownerOf()
    if (!owner) return
    const asked = ++generation
    const isCurrent = () => asked === generation && ownerOf() === owner
    const snapshot = await ask().catch(() => undefined)
    if (!isCurrent()) return
    if (!snapshot) return set({ error: true })
    if (lacksRoom(get().snapshot) && !lacksRoom(snapshot)) useAppStore.getState().dismissStorageBlocked()
    set({ snapshot, error: false, feedback: nextSyncFeedback(get().feedback, snapshot, Date.now()) })
  }

  return {
    ...NOTHING,
    isToldOnPage: false,
    refresh: (options) => take(() => quillVane.getSyncHealth(options)),
    retry: () => take(() => quillVane.retrySyncNow()),
    advanceFeedback() {
      const { snapshot, feedback } = get()
      if (snapshot) set({ feedback: nextSyncFeedback(feedback, snapshot, Date.now()) })
    },
    dismissCompletion() {
      const { feedback } = get()
      if (feedback.notice?.kind === 'complete')
        set({ feedback: { ...feedback, notice: null, expiresAt: null } })
    },
    beginActivation() {
      const isPrepared = get().snapshot?.preparation.complete === true
      get().clear()
      if (!isPrepared)
        set({ feedback: { ...NO_FEEDBACK, initialPending: true, notice: { kind: 'preparing' } } })
      void get().refresh()
    },
    clear() {
      generation += 1
      set(NOTHING)
    },
  }
})

const POLL_MS = 5_000

/** Keeps the store up to date for as long as sync is on. One place of the page does that for all. */
export function useSyncHealthObserver(): void {
  const owner = useAuthStore((state) => state.user?.id)
  const isOn = useAppPreferencesStore((state) => state.preferences.cloudSyncEnabled)
  const deadline = useSyncHealthStore((state) => feedbackDeadline(state.feedback))
  const { refresh, advanceFeedback, beginActivation, clear } = useSyncHealthStore.getState()

  useEffect(() => followCloudSyncSwitch((on) => (on ? beginActivation() : clear())), [beginActivation, clear])
  useEffect(() => {
    if (!owner || !isOn) return
    void refresh()
    const timer = setInterval(() => void refresh(), POLL_MS)
    const look = () => {
      advanceFeedback()
      void refresh()
    }
    window.addEventListener('focus', look)
    return () => {
      clearInterval(timer)
      window.removeEventListener('focus', look)
      clear()
    }
  }, [owner, isOn, refresh, advanceFeedback, clear])
  useEffect(() => {
    if (deadline === null) return
    const timer = setTimeout(advanceFeedback, Math.max(0, deadline - Date.now()))
    return () => clearTimeout(timer)
  }, [deadline, advanceFeedback])
}
