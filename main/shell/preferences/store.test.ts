/*
 * Checks the preference store on a fresh account database for each test: how patches apply, how
 * damaged rows read, and what remains after a failed write.
 */
import { beforeEach, expect, test } from 'vitest'
import type { AppPreferencesPatch } from '../../../shared/preferences/index.ts'
import { type Connection, createEmptyAccountDatabase } from '../../runtime/index.ts'
import { getAppPreferences, patchAppPreferences } from './store.ts'

let db: Connection
beforeEach(() => {
  db = createEmptyAccountDatabase()
})

/**
 * The cast lets a test send values that the patch type forbids.
 */
const patched = (patch: object) => patchAppPreferences(db, patch as AppPreferencesPatch)

test('each field of a patch follows its own rule, and the rest stays', () => {
  patched({ skippedUpdateVersion: '1.2.3', keymapOverrides: { save: 'Mod+S' }, cloudSyncEnabled: false })
  // The padded id is stored trimmed, as 'p1', which the last expectation relies on.
  patched({ modelWorkloadOverrides: { daily_driver: '  p1 ', easy: 'p2' } })
  // Null is no boolean, so sync stays false from the first patch, yet it clears the skipped
  // version. The new keymap replaces the old one, so save is gone, and the blank id removes easy.
  const next = patched({
    cloudSyncEnabled: null,
    skippedUpdateVersion: null,
    keymapOverrides: { find: null, bad: 5 },
    customBannedWords: ['  a ', 'a', '', 5, 'x'.repeat(41), 'A'],
    modelWorkloadOverrides: { easy: '   ', unknown: 'p3' },
    aiSessionLimit: 1e9,
  })
  expect(next).toMatchObject({
    cloudSyncEnabled: false,
    skippedUpdateVersion: null,
    keymapOverrides: { find: null },
    customBannedWords: ['a', 'A'],
    modelWorkloadOverrides: { daily_driver: 'p1' },
    aiSessionLimit: 200,
  })
  // The returned record must equal what the rows give when read again.
  expect(getAppPreferences(db)).toEqual(next)
})

test('whatever lies in the rows, every field reads as a valid value', () => {
  // Writes the row text directly, past the field rules.
  const store = (value: string) =>
    db.prepare("INSERT OR REPLACE INTO user_settings VALUES ('app.preferences', ?, 0)").run(value)
  const fallback = getAppPreferences(db)
  expect(Object.keys(fallback)).toHaveLength(16)
  // An array, text cut off midway and a bare null hold no usable fields, so all defaults apply.
  for (const broken of ['[1, 2]', '{"half":', 'null']) {
    store(broken)
    expect(getAppPreferences(db)).toEqual(fallback)
  }
  // The text "true" and the time -1 fall back, while 5 is a number and is raised to 100. The
  // unknown name disappears.
  store('{"showContextUsage":"true","cloudSyncNudgeDismissedAt":-1,"dailyWordTarget":5,"unknown":1}')
  expect(getAppPreferences(db)).toEqual({ ...fallback, dailyWordTarget: 100 })
})

test('a failed patch leaves the account as it was', () => {
  const before = getAppPreferences(db)
  // Makes the write of the account row fail inside the patch, with 'no' as the error message.
  db.exec(
    "CREATE TRIGGER refuse BEFORE INSERT ON user_settings WHEN NEW.key = 'app.preferences' BEGIN SELECT RAISE(ABORT, 'no'); END",
  )
  expect(() => patchAppPreferences(db, { dailyWordTarget: 3000 })).toThrow('no')
  expect(getAppPreferences(db)).toEqual(before)
})
