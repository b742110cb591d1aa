import { mkdirSync, renameSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'better-sqlite3'
import { systemEnv } from '../env.ts'
import { warnErrorMetadata } from '../log/log.ts'

const paired = new WeakMap<Database.Database, Database.Database>()

/**
 * Opens the small database of this device, whose settings every account and the signed-out state share. A
 * damaged one is set aside and begun anew: a few preferences must not keep an author from their novels.
 */
export function openDeviceDatabase(path: string): Database.Database {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
  try {
    return openSettings(path)
  } catch (error) {
    if (!isDamage(error)) throw error
    renameSync(path, `${path}.damaged-${systemEnv.now()}`)
    warnErrorMetadata('[local-data] The damaged device preferences were set aside', error)
    return openSettings(path)
  }
}

function openSettings(path: string): Database.Database {
  const connection = new Database(path)
  try {
    connection.exec(`
      CREATE TABLE IF NOT EXISTS user_settings (
        key TEXT PRIMARY KEY,
        value_json TEXT NOT NULL,
        updated_at INTEGER NOT NULL
      )
    `)
    // Damage further in would be met by whoever reads the preferences, at every request.
    const found = String(connection.pragma('quick_check(1)', { simple: true }))
    if (found !== 'ok') throw new Database.SqliteError(found, 'SQLITE_CORRUPT')
    return connection
  } catch (error) {
    connection.close()
    throw error
  }
}

function isDamage(error: unknown): boolean {
  return error instanceof Database.SqliteError && /^SQLITE_(?:CORRUPT|NOTADB)/.test(error.code)
}

/** From now on device preferences read and written through `account` go to the device database. */
export function bindDevicePreferences(account: Database.Database, device: Database.Database): void {
  paired.set(account, device)
}

/** Where the device settings of an account connection live; the connection itself when none is paired. */
export function deviceConnectionOf(account: Database.Database): Database.Database {
  return paired.get(account) ?? account
}
