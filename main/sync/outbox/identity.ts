import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'

const DEVICE_ID_SETTING_KEY = 'sync.deviceId'
const VAULT_OWNER_SETTING_KEY = 'sync.vaultOwner'

/** This device's id within the account's data; made on first use, so it belongs into a write task. */
export function getOrCreateDeviceId(connection: Connection, env: Env = systemEnv): string {
  const stored = readSetting(connection, DEVICE_ID_SETTING_KEY)
  const known: unknown = stored === undefined ? undefined : JSON.parse(stored)
  if (typeof known === 'string' && known) return known
  const id = env.uuid()
  statement(
    connection,
    `INSERT INTO user_settings (key, value_json, updated_at) VALUES (?, ?, ?)
     ON CONFLICT (key) DO UPDATE SET value_json = excluded.value_json, updated_at = excluded.updated_at`,
  ).run(DEVICE_ID_SETTING_KEY, JSON.stringify(id), env.now())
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
  const stored = readSetting(connection, VAULT_OWNER_SETTING_KEY)
  if (stored === undefined) return null
  try {
    const owner: unknown = JSON.parse(stored)
    return typeof owner === 'string' && owner ? owner : null
  } catch {
    return null
  }
}

/** Claims the data for a user and answers whether this call did it; an owner is never replaced. */
export function bindVaultOwner(connection: Connection, userId: string, env: Env = systemEnv): boolean {
  const { changes } = connection
    .prepare('INSERT OR IGNORE INTO user_settings (key, value_json, updated_at) VALUES (?, ?, ?)')
    .run(VAULT_OWNER_SETTING_KEY, JSON.stringify(userId), env.now())
  if (changes === 0) return false
  // What was recorded while nobody owned the data belongs to its first owner.
  connection.prepare("UPDATE sync_entity_evidence SET owner_user_id = ? WHERE owner_user_id = ''").run(userId)
  return true
}

function readSetting(connection: Connection, key: string): string | undefined {
  const row = statement(connection, 'SELECT value_json FROM user_settings WHERE key = ?').get(key)
  return (row as { value_json: string } | undefined)?.value_json
}
