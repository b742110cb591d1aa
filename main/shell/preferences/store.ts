import type { AppPreferences, AppPreferencesPatch } from '../../../shared/preferences/index.ts'
import {
  type Connection,
  deviceConnectionOf,
  type Env,
  runInTransaction,
  systemEnv,
} from '../../runtime/index.ts'
import { DEVICE_PREFERENCE_KEYS, PREFERENCE_FIELDS } from './fields.ts'

const PREFERENCES_KEY = 'app.preferences'
const DEVICE_PREFERENCES_KEY = 'device.preferences'

type Stored = Record<string, unknown>
const isDeviceField = (name: string) => (DEVICE_PREFERENCE_KEYS as readonly string[]).includes(name)
const pick = (values: Stored, wanted: (name: string) => boolean): Stored =>
  Object.fromEntries(Object.entries(values).filter(([name]) => wanted(name)))

/** The merged record, every field valid whatever lies in the two rows. */
export function getAppPreferences(db: Connection): AppPreferences {
  const stored: Stored = { ...readRow(db, PREFERENCES_KEY), ...readDevicePreferences(db) }
  const read = Object.entries(PREFERENCE_FIELDS).map(([name, field]) => [name, field.read(stored[name])])
  return Object.fromEntries(read) as AppPreferences
}

/** Changes the named fields, each by its own rule. Runs inside a write task of the account database. */
export function patchAppPreferences(
  db: Connection,
  patch: AppPreferencesPatch,
  env: Env = systemEnv,
): AppPreferences {
  return runInTransaction(db, () => {
    const next: Stored = { ...getAppPreferences(db) }
    for (const [name, wanted] of Object.entries(patch)) {
      if (wanted === undefined || !Object.hasOwn(PREFERENCE_FIELDS, name)) continue
      const field = PREFERENCE_FIELDS[name as keyof AppPreferences] as {
        patch(current: unknown, to: unknown): unknown
      }
      next[name] = field.patch(next[name], wanted)
    }
    writeDevicePreferences(db, next, env)
    writeRow(
      db,
      PREFERENCES_KEY,
      pick(next, (name) => !isDeviceField(name)),
      env,
    )
    return next as unknown as AppPreferences
  })
}

export function readDevicePreferences(db: Connection): Partial<AppPreferences> {
  return pick(readRow(deviceConnectionOf(db), DEVICE_PREFERENCES_KEY), isDeviceField)
}

/** Goes through the device's own connection, outside any transaction that is open on the account database. */
export function writeDevicePreferences(db: Connection, preferences: Stored, env: Env = systemEnv): void {
  writeRow(deviceConnectionOf(db), DEVICE_PREFERENCES_KEY, pick(preferences, isDeviceField), env)
}

function readRow(db: Connection, key: string): Stored {
  const json = db.prepare('SELECT value_json FROM user_settings WHERE key = ?').pluck().get(key)
  if (typeof json !== 'string') return {}
  try {
    const value: unknown = JSON.parse(json)
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Stored) : {}
  } catch {
    return {}
  }
}

function writeRow(db: Connection, key: string, value: Stored, env: Env): void {
  db.prepare(
    `INSERT INTO user_settings (key, value_json, updated_at)
     VALUES (?, ?, ?)
     ON CONFLICT (key) DO UPDATE SET value_json = excluded.value_json, updated_at = excluded.updated_at`,
  ).run(key, JSON.stringify(value), env.now())
}
