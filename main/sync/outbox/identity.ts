import {
  type Connection,
  type Env,
  readSetting,
  SETTING_KEYS,
  statement,
  systemEnv,
  writeSetting,
} from '../../runtime/index.ts'
import { getAppPreferences } from '../../shell/index.ts'

/** Null before anybody has needed it. */
export function findDeviceId(connection: Connection): string | null {
  const known = readSetting(connection, SETTING_KEYS.deviceId)
  return typeof known === 'string' && known ? known : null
}

/** This device's id within the account's data; made on first use, so it belongs into a write task. */
export function getOrCreateDeviceId(connection: Connection, env: Env = systemEnv): string {
  const known = findDeviceId(connection)
  if (known !== null) return known
  const id = env.uuid()
  writeSetting(connection, SETTING_KEYS.deviceId, id, env)
  return id
}

/** Marks this device as seen now, and answers its id. */
export function ensureLocalDevice(connection: Connection, env: Env = systemEnv): string {
  const id = getOrCreateDeviceId(connection, env)
  const now = env.now()
  statement(
    connection,
    `INSERT INTO devices (id, name, platform, created_at, last_seen_at) VALUES (?, 'This Device', ?, ?, ?)
     ON CONFLICT (id) DO UPDATE SET last_seen_at = excluded.last_seen_at`,
  ).run(id, process.platform, now, now)
  return id
}

/** The user whose cloud sync claimed this data first; null while nobody has. */
export function getVaultOwner(connection: Connection): string | null {
  const owner = readSetting(connection, SETTING_KEYS.vaultOwner)
  return typeof owner === 'string' && owner ? owner : null
}

/** Claims the data for a user and answers whether this call did it; an owner is never replaced. */
export function bindVaultOwner(connection: Connection, userId: string, env: Env = systemEnv): boolean {
  const { changes } = connection
    .prepare('INSERT OR IGNORE INTO user_settings (key, value_json, updated_at) VALUES (?, ?, ?)')
    .run(SETTING_KEYS.vaultOwner, JSON.stringify(userId), env.now())
  if (changes === 0) return false
  // What was recorded while nobody owned the data belongs to its first owner.
  connection.prepare("UPDATE sync_entity_evidence SET owner_user_id = ? WHERE owner_user_id = ''").run(userId)
  return true
}

/** Whether what is done here concerns the account's other computers. */
export const isSyncOn = (connection: Connection): boolean =>
  getVaultOwner(connection) !== null && getAppPreferences(connection).cloudSyncEnabled

/** Whether the cloud has a copy that this computer no longer follows. */
export const isSyncPaused = (connection: Connection): boolean =>
  getVaultOwner(connection) !== null && !isSyncOn(connection)
