/*
 * Keeps preferences in two settings rows, one in the account database and one behind the device's
 * own connection. Reading merges both and passes every field through its rule. A patch starts from
 * that merged record, changes the named fields and writes both rows back, each with only the
 * fields that belong to it.
 */
import { isRecord } from '../../../shared/json.ts'
import type { AppPreferences, AppPreferencesPatch } from '../../../shared/preferences/index.ts'
import {
  type Connection,
  deviceConnectionOf,
  type Env,
  noteChange,
  readSetting,
  runInTransaction,
  SETTING_KEYS,
  systemEnv,
  writeSetting,
} from '../../runtime/index.ts'
import { DEVICE_PREFERENCE_KEYS, PREFERENCE_FIELDS } from './fields.ts'

type Stored = Record<string, unknown>
const isDeviceField = (name: string) => (DEVICE_PREFERENCE_KEYS as readonly string[]).includes(name)
const pick = (values: Stored, wanted: (name: string) => boolean): Stored =>
  Object.fromEntries(Object.entries(values).filter(([name]) => wanted(name)))

/** The merged record, every field valid whatever lies in the two rows. */
export function getAppPreferences(db: Connection): AppPreferences {
  // The device row is spread last, so its value wins where both rows hold the same name.
  const stored: Stored = { ...readRow(db, SETTING_KEYS.preferences), ...readDevicePreferences(db) }
  // Walks the table of fields, not the stored names, so missing fields get a value and unknown
  // ones drop out.
  const read = Object.entries(PREFERENCE_FIELDS).map(([name, field]) => [name, field.read(stored[name])])
  return Object.fromEntries(read) as AppPreferences
}

/** Changes the named fields, each by its own rule. Runs inside a write task of the account database. */
export function patchAppPreferences(
  db: Connection,
  patch: AppPreferencesPatch,
  env: Env = systemEnv,
): AppPreferences {
  // Reading and writing share one transaction, so no other change comes between them and an error
  // leaves the account row as it was.
  return runInTransaction(db, () => {
    const next: Stored = { ...getAppPreferences(db) }
    for (const [name, wanted] of Object.entries(patch)) {
      // Undefined means not named, while null goes on to the field's own rule. The own-property
      // check keeps inherited names such as toString from being taken for fields.
      if (wanted === undefined || !Object.hasOwn(PREFERENCE_FIELDS, name)) continue
      const field = PREFERENCE_FIELDS[name as keyof AppPreferences] as {
        patch(current: unknown, to: unknown): unknown
      }
      next[name] = field.patch(next[name], wanted)
    }
    // An empty word list is truthy, so emptying the list is noted too.
    if (patch.customBannedWords || patch.lintSensitivity) noteChange(db, null, 'style')
    writeDevicePreferences(db, next, env)
    // Stores every account field, not just the patched ones, so defaults become stored values with
    // the first patch.
    writeSetting(
      db,
      SETTING_KEYS.preferences,
      pick(next, (name) => !isDeviceField(name)),
      env,
    )
    if (patch.dailyWordTarget !== undefined) noteChange(db, null, 'novels')
    return next as unknown as AppPreferences
  })
}

export function readDevicePreferences(db: Connection): Partial<AppPreferences> {
  // Filters on reading as well, so an account field in the device row cannot override the
  // account's own.
  return pick(readRow(deviceConnectionOf(db), SETTING_KEYS.devicePreferences), isDeviceField)
}

/** Goes through the device's own connection, outside any transaction that is open on the account database. */
export function writeDevicePreferences(db: Connection, preferences: Stored, env: Env = systemEnv): void {
  writeSetting(deviceConnectionOf(db), SETTING_KEYS.devicePreferences, pick(preferences, isDeviceField), env)
}

/**
 * A missing or malformed setting counts as an empty row, which lets the callers spread and filter
 * it without checks.
 */
function readRow(db: Connection, key: string): Stored {
  const value = readSetting(db, key)
  return isRecord(value) ? value : {}
}
