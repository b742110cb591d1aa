/*
 * Checks what an author is told about sync. `told` feeds a run of snapshots through
 * `nextSyncFeedback`, handing each result to the next call, because a notice depends on what came
 * before and for how long. The storage test goes through the real auth, app and health stores with
 * only `getSyncHealth` stubbed. The last group calls `cloudSyncNudgeStage` directly with plain
 * arguments.
 */
import { describe, expect, test, vi } from 'vitest'
import type { AuthUser } from '../../../shared/account/requests.ts'
import type { SyncFailure, SyncHealthSnapshot } from '../../../shared/sync/health.ts'
import { useAuthStore } from '../account/auth-store.ts'
import { quillVane } from '../quill-vane.ts'
import { useAppStore } from '../stores/app-store.ts'
import { nextSyncFeedback, NO_FEEDBACK, type SyncFeedback } from './sync-feedback.ts'
import { useSyncHealthStore } from './sync-health-store.ts'
import { cloudSyncNudgeStage } from './use-cloud-sync-nudge.ts'

// Without an answer queued by a test, the stub returns undefined, so each refresh needs its own
// snapshot first.
vi.mock('../quill-vane.ts', () => ({ quillVane: { getSyncHealth: vi.fn() } }))

const CHECKED: SyncHealthSnapshot = {
  ownerUserId: 'lin',
  state: 'checked',
  syncActive: true,
  preparation: { complete: true },
  failures: [],
  checkedAt: null,
  storage: null,
}
const working = { ...CHECKED, state: 'working' as const }
const preparing = { ...working, preparation: { complete: false } }
/**
 * The state stays 'working' and only the failures differ. With `retrying` left true, `isStopping`
 * in the nudge is false, which makes its stage 'retrying' and not 'needs-attention'.
 */
const failing = (reason: SyncFailure['reason'], retrying = true): SyncHealthSnapshot => ({
  ...working,
  failures: [{ reason, retrying }],
})

/** What is shown after each snapshot, which come so many seconds apart. */
function told(...steps: [seconds: number, snapshot: SyncHealthSnapshot][]): (string | undefined)[] {
  let feedback: SyncFeedback = NO_FEEDBACK
  let now = 0
  return steps.map(([seconds, snapshot]) => {
    // Seconds count from the step before, not from the start: gaps of 0, 31, 5 and 5 give 0,
    // 31000, 36000 and 41000 ms.
    now += seconds * 1000
    feedback = nextSyncFeedback(feedback, snapshot, now)
    const { notice } = feedback
    // A completion after trouble has the same kind as a first one, so the flag gets a word of its
    // own here.
    if (notice?.kind === 'complete' && notice.recovered) return 'complete again'
    return notice?.kind
  })
}

test.each<[string, Parameters<typeof told>, (string | undefined)[]]>([
  [
    'the first sync, until it is over and a little longer',
    [
      [0, preparing],
      [5, working],
      [5, CHECKED],
      [5, working],
      [5, CHECKED],
    ],
    ['preparing', 'preparing', 'complete', 'complete', undefined],
  ],
  [
    'nothing of a line that breaks for a moment',
    [
      [0, failing('network')],
      [20, CHECKED],
    ],
    [undefined, undefined],
  ],
  [
    'a line that stays broken, and that it is back',
    [
      [0, failing('network')],
      [31, failing('network')],
      [5, working],
      [5, CHECKED],
    ],
    [undefined, 'retrying', 'recovered', 'complete again'],
  ],
  ['at once what waits for the author', [[0, failing('storage-limit', false)]], ['blocked']],
  [
    'nothing to whoever types while all is well',
    [
      [0, CHECKED],
      [5, working],
      [5, CHECKED],
    ],
    [undefined, undefined, undefined],
  ],
])('the author hears %s', (_, steps, expected) => {
  expect(told(...steps)).toEqual(expected)
})

test('that a picture had no room is said until there is some', async () => {
  useAuthStore.setState({ user: { id: 'lin' } as AuthUser })
  const { notifyStorageBlocked } = useAppStore.getState()
  notifyStorageBlocked()
  const isSaid: boolean[] = []
  // The first CHECKED must not clear the notice: it says nothing of a lack of room. It goes once a
  // snapshot has reported 'storage-limit' and a later one no longer does.
  for (const snapshot of [CHECKED, failing('storage-limit'), CHECKED]) {
    vi.mocked(quillVane.getSyncHealth).mockResolvedValueOnce(snapshot)
    await useSyncHealthStore.getState().refresh()
    isSaid.push(useAppStore.getState().storageBlockedNotice !== null)
  }
  expect(isSaid).toEqual([true, true, false])
})

describe('the offer to switch sync on', () => {
  const begun = { owner: 'lin', stage: 'syncing' as const }
  // The order of checks decides these rows. A null owner alone means 'syncing', yet with
  // 'different-account' it means 'vault-mismatch', as the state is asked first. Switched off gives
  // 'idle' before the snapshot is looked at.
  test.each<[string, Parameters<typeof cloudSyncNudgeStage>, string]>([
    ['nobody has taken it up', [undefined, 'lin', true, CHECKED], 'idle'],
    ['another account did', [begun, 'shen', true, CHECKED], 'idle'],
    [
      'nobody has said yet whose data this is',
      [begun, 'lin', true, { ...working, ownerUserId: null }],
      'syncing',
    ],
    [
      'the data is another account’s',
      [begun, 'lin', true, { ...working, state: 'different-account', ownerUserId: null }],
      'vault-mismatch',
    ],
    ['the line is broken', [begun, 'lin', true, failing('network')], 'retrying'],
    ['everything is in the cloud', [begun, 'lin', true, CHECKED], 'enabled'],
    ['it was switched off again', [begun, 'lin', false, CHECKED], 'idle'],
  ])('when %s', (_, given, stage) => {
    expect(cloudSyncNudgeStage(...given)).toBe(stage)
  })
})
