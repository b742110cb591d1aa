import type { Database } from 'better-sqlite3'
import { parsedJson } from '../../../shared/json.ts'
import { type Env, systemEnv } from '../env.ts'
import { statement } from './statement.ts'

/**
 * The single values that subjects keep beside their tables. They share one table in the account's database and
 * one in the device's, so every key stands here, under the subject that owns it.
 */
export const SETTING_KEYS = {
  // runtime
  /** An empty shelf is no loss any more. */
  hasHeldNovels: 'local-data.has-held-novels',

  // shell
  preferences: 'app.preferences',
  /** In the device's database. */
  devicePreferences: 'device.preferences',
  /** How large the author wants to see the program's windows, also in the device's database. */
  zoom: 'device.zoom',

  /** The version that has opened this database last, and the notes on versions that were read with it. */
  installedVersion: 'updates.installed-version',
  releaseNotes: 'updates.release-notes',

  // novel
  /** The paths of files that exports have begun. */
  unfinishedExports: 'novel.unfinished-exports',
  /** Novels whose deletion for good has begun. */
  unfinishedPurges: 'novel.unfinished-purges',
  /** Until when novels stay in the trash. */
  novelsInTrash: 'novel.novels-in-trash',
  /** Where chapters stood in volumes that they have left. */
  leftPlaces: 'novel.left-places',
  /** When the trash was last looked through. */
  lastLookAtTrash: 'novel.last-look-at-trash',

  // skills
  /** The digest of the shipped skills that this account has. */
  shippedSkills: 'skills.shipped',

  // models
  /** One sealed key for each provider of the author's; an id follows. */
  providerKeyPrefix: 'models.provider-key.',
  /** What the author has chosen for models of the backend: from a model's id to its effort, and to "on" or "off". */
  gatewayReasoningEfforts: 'models.gateway-reasoning-efforts',
  gatewayThinking: 'models.gateway-thinking',

  // rewriting
  /** How an author writes, as earlier versions had it; of one novel with a colon and its id behind. Nobody writes it any more. */
  writingPreferences: 'writing_preferences',

  // sync
  deviceId: 'sync.deviceId',
  vaultOwner: 'sync.vaultOwner',
  /** Everything has been in the cloud once, and everything there was here. */
  isSyncPrepared: 'sync.is-prepared',
  /** By their tables, the columns with which rows were last taken in. */
  syncedColumns: 'sync.columns',

  // web
  /** What the program's service has published, as it was last read; what it is follows. */
  cataloguePrefix: 'web.catalogue.',
  rankingsPreferences: 'web.rankings-preferences',
} as const

/** Undefined when nothing was stored, or nothing that can be read. */
export function readDatedSetting(
  connection: Database,
  key: string,
): { value: unknown; updatedAt: number } | undefined {
  const row = statement(
    connection,
    'SELECT value_json AS json, updated_at AS updatedAt FROM user_settings WHERE key = ?',
  ).get(key) as { json: string; updatedAt: number } | undefined
  const value = row && parsedJson(row.json)
  return value === undefined ? undefined : { value, updatedAt: row!.updatedAt }
}

/** Undefined when nothing was stored, or nothing that can be read. */
export const readSetting = (connection: Database, key: string): unknown =>
  readDatedSetting(connection, key)?.value

export function writeSetting(connection: Database, key: string, value: unknown, env: Env = systemEnv): void {
  statement(
    connection,
    `INSERT INTO user_settings (key, value_json, updated_at) VALUES (?, ?, ?)
     ON CONFLICT (key) DO UPDATE SET value_json = excluded.value_json, updated_at = excluded.updated_at`,
  ).run(key, JSON.stringify(value), env.now())
}

/** Those whose keys begin so; `isKept` says which of them stay. */
export function deleteSettings(
  connection: Database,
  prefix: string,
  isKept: (key: string) => boolean = () => false,
): void {
  const keys = connection
    .prepare<[string, string], string>('SELECT key FROM user_settings WHERE substr(key, 1, length(?)) = ?')
    .pluck()
    .all(prefix, prefix)
  const remove = connection.prepare('DELETE FROM user_settings WHERE key = ?')
  for (const key of keys) if (!isKept(key)) remove.run(key)
}
