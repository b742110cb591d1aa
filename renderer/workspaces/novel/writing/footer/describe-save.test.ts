import { expect, test } from 'vitest'
import type { StorageTrouble } from '../../../../../shared/requests/index.ts'
import type { ChapterSyncStatus } from '../../../../../shared/sync/chapter-sync-status.ts'
import type { SaveState } from '../../../../editor/index.ts'
import type { Translate } from '../../../../shell/index.ts'
import { describeSave, describeSync } from './describe-save.ts'

/**
 * Built from local parts, so the clock reads 21:07 in whatever time zone the test runs. Months
 * count from 0, which makes 3 April.
 */
const SAVED_AT = new Date(2031, 3, 9, 21, 7).getTime()
/**
 * A key with a time becomes "editor.footer.localSavedAt 21:07"; a key without values stays as it
 * is.
 */
const keyAndValues: Translate = (key, values = {}) => [key, ...Object.values(values)].join(' ')

// In both error rows `recoveryRequired` is true, so the last one shows that a known trouble with
// the storage goes before the advice to recover.
test.each<[SaveState, number | null, string, StorageTrouble?]>([
  ['idle', null, 'editor.footer.localNotSaved'],
  ['idle', SAVED_AT, 'editor.footer.localSavedAt 21:07'],
  ['dirty', SAVED_AT, 'editor.footer.localNotSaved'],
  ['saving', SAVED_AT, 'editor.footer.saving'],
  ['overdue', SAVED_AT, 'editor.footer.localNotSaved'],
  ['saved', SAVED_AT, 'editor.footer.localSavedAt 21:07'],
  ['error', SAVED_AT, 'editor.footer.saveFailed editor.footer.recoveryRequired'],
  ['error', SAVED_AT, 'editor.footer.saveFailed editor.footer.diskFull', 'full'],
])('%s, saved at %s', (saveState, lastLocalSaveAt, expected, storageTrouble) => {
  const { text } = describeSave(
    { saveState, lastLocalSaveAt, storageTrouble, recoveryRequired: saveState === 'error' },
    keyAndValues,
    'en-US',
  )
  expect(text).toBe(expected)
})

/**
 * The row about permission replaces only the kind of failure in this.
 */
const failure = {
  failure: 'network',
  attempt: 1,
  lastAttemptAt: 0,
  lastSuccessAt: null,
  retryAt: 0,
  unresolvedCount: 0,
} as const
/**
 * Signed in, nothing waiting and nothing failed: each row below states just what differs from it.
 */
const ON = {
  cloudSyncEnabled: true,
  loggedIn: true,
  syncFailure: null,
  pendingPushCount: 0,
  lastSyncedAt: SAVED_AT,
}

// Rows with two conditions fix their order: a failure goes before what is waiting, and being
// signed out hides a failure.
test.each<[Partial<ChapterSyncStatus> | null, string]>([
  [{}, 'success editor.footer.cloudSyncedAt 21:07'],
  [{ lastSyncedAt: null }, 'neutral editor.footer.cloudReady'],
  [{ pendingPushCount: 2 }, 'working sync.health.working'],
  [{ pendingPushCount: 2, syncFailure: failure }, 'warning editor.footer.cloudFailure.network'],
  [{ syncFailure: { ...failure, failure: 'permission' } }, 'error editor.footer.cloudFailure.permission'],
  [{ syncFailure: failure, loggedIn: false }, 'neutral editor.footer.cloudSignedOut'],
  [{ cloudSyncEnabled: false, loggedIn: false }, 'neutral editor.footer.cloudDisabled'],
  [null, 'neutral sync.health.state.unconfirmed'],
])('of the cloud the footer says with %j: %s', (part, expected) => {
  // `part &&` lets null through as null, where spreading it would give the status in which all is
  // well.
  const { tone, text } = describeSync(part && { ...ON, ...part }, keyAndValues, 'en-US')
  expect(`${tone} ${text}`).toBe(expected)
})
