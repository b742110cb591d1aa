/*
 * Tests how preferences are merged, queued, saved and read again, against a main process whose
 * answers the test gives by hand. Each write waits in `backend.writes` until `answer` settles the
 * oldest, which lets a test look at the store while a write is still under way. The store lives
 * through all tests, so each one must answer the writes it starts, or they would hold up the queue
 * of the next.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  type AppPreferences,
  type AppPreferencesPatch,
  DEFAULT_PREFERENCES,
} from '../../../shared/preferences/index.ts'
import { mergePreferences } from './merge-preferences.ts'

/** The main process, which answers a write only when the test says so. */
const backend = vi.hoisted(() => {
  // Made in `vi.hoisted` because `vi.mock` is moved above the imports, and its factory needs this
  // object by then.
  const writes: { patch: object; answer: (fails?: 'fails') => void }[] = []
  return { writes, quillVane: {} as Record<string, unknown>, stored: {} }
})
vi.mock('../quill-vane.ts', () => ({ quillVane: backend.quillVane }))

/**
 * Imported only now, so that the stores are loaded with `backend` and its mock in place.
 */
const { useAppPreferencesStore } = await import('./app-preferences-store.ts')
const { useAuthStore } = await import('../account/auth-store.ts')
const { followCloudSyncSwitch } = await import('./cloud-sync-switch.ts')

const store = () => useAppPreferencesStore.getState()
const shown = () => store().preferences
const answer = async (fails?: 'fails') => {
  backend.writes.shift()!.answer(fails)
  // Gives the store a turn to take in the answer and send the next waiting write, which then
  // stands first in `backend.writes`.
  await new Promise((resolve) => setTimeout(resolve))
}

beforeEach(async () => {
  // Plays the saved record: a write changes it only when it is answered with success, and a failed
  // one leaves it alone.
  let stored: AppPreferences = DEFAULT_PREFERENCES
  Object.assign(backend.quillVane, {
    getAppPreferences: async () => stored,
    updateAppPreferences: (patch: AppPreferencesPatch) =>
      new Promise((resolve, reject) =>
        backend.writes.push({
          patch,
          answer: (fails) =>
            fails ? reject(new Error('no')) : resolve((stored = mergePreferences(stored, patch))),
        }),
      ),
  })
  // Loading does not clear the failures of an earlier test, so they are emptied by hand.
  useAppPreferencesStore.setState({ failedWrites: {} })
  await store().load()
})

test('none clears what can be cleared and leaves the rest; a blank override goes alone', () => {
  const before: AppPreferences = {
    ...DEFAULT_PREFERENCES,
    skippedUpdateVersion: '1.2.0',
    cloudSyncNudgeDismissedAt: 5,
    modelWorkloadOverrides: { daily_driver: 'one', review: 'two' },
  }
  // The daily target cannot be cleared, so its null is passed over, while the other two nulls are
  // taken. The blank override removes `review` and leaves `daily_driver`.
  const none = {
    dailyWordTarget: null,
    skippedUpdateVersion: null,
    cloudSyncNudgeDismissedAt: null,
    modelWorkloadOverrides: { review: ' ' },
  } as unknown as AppPreferencesPatch
  expect(mergePreferences(before, none)).toEqual({
    ...before,
    skippedUpdateVersion: null,
    cloudSyncNudgeDismissedAt: null,
    modelWorkloadOverrides: { daily_driver: 'one' },
  })
})

test('writes go one after another, and what is typed meanwhile stays in view', async () => {
  const first = store().patch({ dailyWordTarget: 1000 })
  void store().patch({ dailyWordTarget: 1500 })
  // The second write is shown but not sent yet. When the first is answered with 1000, the view
  // stays at 1500, because the waiting patch is merged over the confirmed record.
  expect(backend.writes).toHaveLength(1)
  await answer()
  expect(await first).toBe(true)
  expect(shown().dailyWordTarget).toBe(1500)
  expect(backend.writes[0]?.patch).toEqual({ dailyWordTarget: 1500 })
  await answer()
  expect(shown().dailyWordTarget).toBe(1500)
})

test('a failed write falls back, and its fields are kept for another try unless a later write has them', async () => {
  const saved = store().patch({ aiSessionLimit: 50, showContextUsage: true })
  void store().patch({ showContextUsage: true })
  await answer('fails')
  expect(await saved).toBe(false)
  // The limit falls from 50 back to the confirmed 100. The other field stays on and is not listed
  // as failed, since the second write still carries it.
  expect(shown()).toMatchObject({ aiSessionLimit: 100, showContextUsage: true })
  expect(store().failedWrites).toEqual({ aiSessionLimit: { aiSessionLimit: 50 } })
  await answer()
  void store().patch({ aiSessionLimit: 50 })
  // Trying again clears the failure as soon as the write is queued, before its answer is known.
  expect(store().failedWrites).toEqual({})
  await answer()
  expect(shown().aiSessionLimit).toBe(50)
})

test('an answer that was on its way before a write was saved does not undo it', async () => {
  let answerRead = (_preferences: AppPreferences) => {}
  backend.quillVane.getAppPreferences = () => new Promise((resolve) => (answerRead = resolve))
  const loaded = store().load()
  void store().patch({ dailyWordTarget: 3000 })
  await answer()
  // The read began before the write was confirmed, so its older record is dropped instead of
  // bringing the default target back.
  answerRead(DEFAULT_PREFERENCES)
  await loaded
  expect(shown().dailyWordTarget).toBe(3000)
})

test('cloud sync starts only when it was off and whoever switched it on is still signed in', async () => {
  const switches: boolean[] = []
  const stop = followCloudSyncSwitch((isOn) => switches.push(isOn))
  const user = { id: 'author' } as ReturnType<typeof useAuthStore.getState>['user']
  useAuthStore.setState({ user, isAuthenticated: true })

  // Three answered writes make two announcements: the second `true` finds sync already on and is
  // not news.
  for (const cloudSyncEnabled of [true, true, false]) {
    void store().patch({ cloudSyncEnabled })
    await answer()
  }
  expect(switches).toEqual([true, false])

  void store().patch({ cloudSyncEnabled: true })
  // Signs out between sending and answering. The owner was noted as `author` when the write was
  // sent and is gone when the answer comes, so nothing is announced.
  useAuthStore.setState({ user: null, isAuthenticated: false })
  await answer()
  expect(switches).toEqual([true, false])
  stop()
})
