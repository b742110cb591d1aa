import Database from 'better-sqlite3'
import { chmodSync, closeSync, mkdirSync, openSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Everything the backend must remember. Two backends may hold the same folder for a moment, while a second
 * start of the program finds the first one running, so nothing is cached outside the file.
 */
export function openDatabase(folder: string): Database.Database {
  mkdirSync(folder, { recursive: true })
  chmodSync(folder, 0o700)
  const path = join(folder, 'accounts.sqlite')
  // SQLite gives the files it puts beside this one the same mode.
  closeSync(openSync(path, 'a', 0o600))
  const db = new Database(path)
  db.pragma('journal_mode = WAL')
  db.pragma('synchronous = FULL')
  db.pragma('foreign_keys = ON')
  db.exec(SCHEMA)
  return db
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
`
