import { create } from 'zustand'
import {
  type AppPreferences,
  type AppPreferencesPatch,
  DEFAULT_PREFERENCES,
} from '../../../shared/preferences/index.ts'
import { useAuthStore } from '../account/auth-store.ts'
import { quillVane } from '../quill-vane.ts'
import { announceCloudSyncSwitch } from './cloud-sync-switch.ts'
import { mergePreferences } from './merge-preferences.ts'

/** For each field that could not be saved, the patch that would save it. */
type FailedWrites = { [Field in keyof AppPreferences]?: AppPreferencesPatch }

interface AppPreferencesState {
  /** As the author last set them, saved or not; the defaults until they are loaded. */
  preferences: AppPreferences
  loaded: boolean
  loadFailed: boolean
  failedWrites: FailedWrites
}

interface AppPreferencesActions {
  load: () => Promise<void>
  /** Shows the change at once and saves it after all earlier ones. Resolves to whether it was saved. */
  patch: (patch: AppPreferencesPatch) => Promise<boolean>
  /** For what has to hold while the program runs, whether it could be saved or not. */
  applyLocalPreferences: (patch: AppPreferencesPatch) => void
}

interface PendingWrite {
  patch: AppPreferencesPatch
  settle: (isSaved: boolean) => void
}

const fieldsOf = (patch: AppPreferencesPatch) => Object.keys(patch) as (keyof AppPreferences)[]

const without = (patch: AppPreferencesPatch, fields: readonly string[]): AppPreferencesPatch =>
  Object.fromEntries(Object.entries(patch).filter(([field]) => !fields.includes(field)))

/** Read again and unchanged, they must not look like news to whoever works with them. */
const isSame = (one: AppPreferences, other: AppPreferences) => JSON.stringify(one) === JSON.stringify(other)

/**
 * The author's preferences. What is shown is always the last record that the main process confirmed, with
 * every write that still waits merged over it: a failed write therefore falls back by itself.
 */
export const useAppPreferencesStore = create<AppPreferencesState & AppPreferencesActions>()((set, get) => {
  let confirmed = DEFAULT_PREFERENCES
  let confirmations = 0
  /** What has to hold while the program runs, whatever is read again meanwhile. */
  let local: AppPreferencesPatch = {}
  let loading: Promise<void> | undefined
  const pending: PendingWrite[] = []

  const shown = () =>
    pending.reduce((preferences, { patch }) => mergePreferences(preferences, patch), confirmed)

  function confirm(preferences: AppPreferences) {
    confirmed = mergePreferences(preferences, local)
    confirmations += 1
  }

  async function fetchPreferences() {
    const asked = confirmations
    set({ loadFailed: false })
    try {
      const preferences = await quillVane.getAppPreferences()
      // A write that was confirmed meanwhile has answered with a newer record.
      if (asked === confirmations && !isSame(mergePreferences(preferences, local), confirmed))
        confirm(preferences)
      set({ preferences: shown(), loaded: true })
    } catch {
      set({ loadFailed: !get().loaded })
    }
  }

  async function writeAll() {
    for (let write = pending[0]; write; write = pending[0]) {
      const wasSyncing = confirmed.cloudSyncEnabled
      const owner = useAuthStore.getState().user?.id
      const answer = await quillVane.updateAppPreferences(write.patch).catch(() => undefined)
      pending.shift()
      if (answer) {
        local = without(local, fieldsOf(write.patch))
        confirm(answer)
        set({ preferences: shown(), loaded: true, loadFailed: false })
      } else {
        set({ preferences: shown(), failedWrites: withFailure(write.patch) })
      }
      write.settle(answer !== undefined)

      const isSameOwner = useAuthStore.getState().user?.id === owner
      if (answer && write.patch.cloudSyncEnabled === false) announceCloudSyncSwitch(false)
      if (answer?.cloudSyncEnabled && !wasSyncing && isSameOwner) announceCloudSyncSwitch(true)
    }
  }

  /** A field that a later write carries as well has not failed yet. */
  function withFailure(patch: AppPreferencesPatch): FailedWrites {
    const lost = fieldsOf(patch).filter((field) => !pending.some((later) => field in later.patch))
    return {
      ...get().failedWrites,
      ...Object.fromEntries(lost.map((field) => [field, { [field]: patch[field] }])),
    }
  }

  return {
    preferences: confirmed,
    loaded: false,
    loadFailed: false,
    failedWrites: {},

    load: () => (loading ??= fetchPreferences().finally(() => (loading = undefined))),

    patch(patch) {
      const saved = new Promise<boolean>((settle) => pending.push({ patch, settle }))
      const failedWrites = { ...get().failedWrites }
      for (const field of fieldsOf(patch)) delete failedWrites[field]
      set({ preferences: shown(), failedWrites })
      if (pending.length === 1) void writeAll()
      return saved
    },

    applyLocalPreferences(patch) {
      local = { ...local, ...patch }
      confirmed = mergePreferences(confirmed, patch)
      set({ preferences: shown() })
    },
  }
})
