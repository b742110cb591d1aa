import { chmodSync, closeSync, existsSync, mkdirSync, openSync, readdirSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'

/**
 * Everything the backend must remember. Two backends may hold the same folder for a moment, while a second
 * start of the program finds the first one running, so nothing is cached outside the file.
 */
export function openDatabase(folder: string, now: () => number = Date.now): Database.Database {
  mkdirSync(folder, { recursive: true })
  chmodSync(folder, 0o700)
  const path = join(folder, 'accounts.sqlite')
  try {
    return openFile(path)
  } catch (error) {
    if (!isDamage(error)) throw error
    setAside(path, join(folder, `${DAMAGED}${now()}.sqlite`))
    return openFile(path)
  }
}

const DAMAGED = 'accounts.damaged-'
const DAMAGE_TOLD_MS = 30 * 24 * 60 * 60 * 1000

/** Whether accounts were lost lately: their holders may not have been here since. */
export function hasLostAccounts(folder: string, now: number): boolean {
  return readdirSync(folder).some(
    (name) => name.startsWith(DAMAGED) && now - Number.parseInt(name.slice(DAMAGED.length)) < DAMAGE_TOLD_MS,
  )
}

function setAside(path: string, target: string): void {
  for (const suffix of ['', '-wal', '-shm']) {
    if (existsSync(path + suffix)) renameSync(path + suffix, target + suffix)
  }
  console.error(
    `[backend] The list of accounts is damaged. It was set aside as ${target}, and a new one begins.`,
  )
}

const isDamage = (error: unknown) =>
  error instanceof Database.SqliteError && /^SQLITE_(?:CORRUPT|NOTADB)/.test(error.code)

function openFile(path: string): Database.Database {
  // SQLite gives the files it puts beside this one the same mode.
  closeSync(openSync(path, 'a', 0o600))
  const db = new Database(path)
  try {
    db.pragma('journal_mode = WAL')
    db.pragma('synchronous = FULL')
    db.pragma('foreign_keys = ON')
    db.exec(SCHEMA)
    // Damage further on would show only when somebody signs in, and then at every try.
    if (db.pragma('quick_check(1)', { simple: true }) !== 'ok')
      throw new Database.SqliteError('The list of accounts is damaged', 'SQLITE_CORRUPT')
    return db
  } catch (error) {
    db.close()
    throw error
  }
}

/** Times are seconds since the Unix epoch, as in the contracts. */
const SCHEMA = `
  CREATE TABLE IF NOT EXISTS accounts (
    id TEXT PRIMARY KEY,
    display_name TEXT NOT NULL,
    email TEXT NOT NULL COLLATE NOCASE,
    created_at INTEGER NOT NULL
  ) STRICT;
  CREATE UNIQUE INDEX IF NOT EXISTS accounts_email ON accounts (email) WHERE email <> '';

  CREATE TABLE IF NOT EXISTS identities (
    account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    provider TEXT NOT NULL CHECK (provider IN ('google', 'apple')),
    email TEXT NOT NULL COLLATE NOCASE,
    PRIMARY KEY (account_id, provider)
  ) STRICT;
  CREATE UNIQUE INDEX IF NOT EXISTS identities_email ON identities (provider, email) WHERE email <> '';

  CREATE TABLE IF NOT EXISTS sessions (
    id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    device_label TEXT NOT NULL,
    platform TEXT NOT NULL,
    signing_key TEXT NOT NULL,
    refresh_hash BLOB NOT NULL,
    previous_refresh_hash BLOB,
    refreshed_at INTEGER NOT NULL
  ) STRICT;

  CREATE TABLE IF NOT EXISTS deletions (
    idempotency_key TEXT PRIMARY KEY,
    deleted_at INTEGER NOT NULL
  ) STRICT;

  CREATE TABLE IF NOT EXISTS shared_skills (
    id INTEGER PRIMARY KEY,
    account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    share_key TEXT NOT NULL,
    slug TEXT NOT NULL,
    language TEXT NOT NULL,
    is_anonymous INTEGER NOT NULL,
    texts TEXT NOT NULL,
    version INTEGER NOT NULL DEFAULT 1,
    review TEXT NOT NULL DEFAULT 'approved' CHECK (review IN ('approved', 'pending', 'rejected')),
    reject_reason TEXT NOT NULL DEFAULT '',
    is_taken_down INTEGER NOT NULL DEFAULT 0,
    download_count INTEGER NOT NULL DEFAULT 0,
    published_at INTEGER NOT NULL,
    UNIQUE (account_id, share_key)
  ) STRICT;
`
