import { randomUUID } from 'node:crypto'
import { closeSync, mkdirSync, openSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { accountFolder, storedBytes } from '../storage.ts'

/** Whoever keeps another one has to begin anew. */
export interface Fence {
  datasetIncarnation: string
  syncGeneration: number
  gcEpoch: number
}

const COPY = 'novels.sqlite'

/** The copies in the cloud: a database in each account's folder, which goes with that folder. */
export class Copies {
  readonly #folder: string
  readonly #open = new Map<string, Database.Database>()

  constructor(folder: string) {
    this.#folder = folder
  }

  of(accountId: string): Database.Database {
    let copy = this.#open.get(accountId)
    if (!copy) {
      const own = accountFolder(this.#folder, accountId)
      mkdirSync(own, { recursive: true })
      this.#open.set(accountId, (copy = openCopy(join(own, COPY))))
    }
    return copy
  }

  /**
   * What an account has in the cloud. Asking is enough to make its database: until something was sent there, that
   * counts for nothing, or an author without cloud sync would wonder what went out.
   */
  storedBytes(accountId: string): number {
    const isUsed = this.of(accountId).prepare('SELECT 1 FROM entities UNION ALL SELECT 1 FROM updates').get()
    return storedBytes(this.#folder, accountId, (name) => isUsed !== undefined || !name.startsWith(COPY))
  }

  /** Lets go of a copy whose files are about to be removed. */
  forget(accountId: string): void {
    this.#open.get(accountId)?.close()
    this.#open.delete(accountId)
  }

  close(): void {
    for (const accountId of this.#open.keys()) this.forget(accountId)
  }
}

function openCopy(path: string): Database.Database {
  closeSync(openSync(path, 'a', 0o600))
  const copy = new Database(path)
  copy.pragma('journal_mode = WAL')
  copy.pragma('synchronous = FULL')
  copy.exec(SCHEMA)
  copy.prepare('INSERT OR IGNORE INTO dataset (id, incarnation) VALUES (1, ?)').run(randomUUID())
  return copy
}

export function fenceOf(copy: Database.Database): Fence {
  return copy
    .prepare(
      'SELECT incarnation AS datasetIncarnation, generation AS syncGeneration, gc_epoch AS gcEpoch FROM dataset',
    )
    .get() as Fence
}

/** Everything that comes gets the next number, whatever it is. */
export function nextCursor(copy: Database.Database): number {
  return copy
    .prepare('UPDATE dataset SET last_cursor = last_cursor + 1 RETURNING last_cursor')
    .pluck()
    .get() as number
}

/** As after a loss of everything: the dataset is empty, and another one. */
export function beginDataset(copy: Database.Database): void {
  copy.exec(`
    DELETE FROM entities; DELETE FROM updates; DELETE FROM update_keys; DELETE FROM done_deletions;
    DELETE FROM gone_novels; DELETE FROM freed_texts;
  `)
  copy
    .prepare(`UPDATE dataset SET incarnation = ?, generation = 1, last_cursor = ${FIRST_CURSOR - 1}`)
    .run(randomUUID())
}

export function beginGeneration(copy: Database.Database): void {
  copy.exec('UPDATE dataset SET generation = generation + 1')
}

/** As after months: nobody hears any more of what was deleted. Novels in the bin stay. */
export function cleanUp(copy: Database.Database): void {
  copy.exec(`
    DELETE FROM entities WHERE is_deleted AND (
      entity_type <> 'projects' OR local_id IN (SELECT project_id FROM gone_novels)
    ) AND NOT EXISTS (
      SELECT 1 FROM entities AS other WHERE NOT other.is_deleted AND other.payload LIKE '%' || entities.local_id || '%'
    );
    DELETE FROM gone_novels; DELETE FROM freed_texts; DELETE FROM done_deletions;
    UPDATE dataset SET gc_epoch = gc_epoch + 1;
  `)
}

/** Gives the room of what was deleted back to the disk. */
export function shrink(copy: Database.Database): void {
  copy.exec('VACUUM')
  copy.pragma('wal_checkpoint(TRUNCATE)')
}

/** The second one has more digits, so that whoever compares cursors as text is found out at once. */
const FIRST_CURSOR = 9

const SCHEMA = `
  CREATE TABLE IF NOT EXISTS dataset (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    incarnation TEXT NOT NULL,
    generation INTEGER NOT NULL DEFAULT 1,
    gc_epoch INTEGER NOT NULL DEFAULT 0,
    last_cursor INTEGER NOT NULL DEFAULT ${FIRST_CURSOR - 1}
  ) STRICT;

  CREATE TABLE IF NOT EXISTS entities (
    entity_type TEXT NOT NULL,
    local_id TEXT NOT NULL,
    cursor INTEGER NOT NULL UNIQUE,
    version INTEGER NOT NULL,
    device_id TEXT NOT NULL,
    content_hash TEXT NOT NULL,
    is_deleted INTEGER NOT NULL,
    payload TEXT NOT NULL,
    updated_at INTEGER NOT NULL,
    PRIMARY KEY (entity_type, local_id)
  ) STRICT;

  CREATE TABLE IF NOT EXISTS updates (
    cursor INTEGER PRIMARY KEY,
    chapter_id TEXT NOT NULL,
    device_id TEXT NOT NULL,
    bytes BLOB NOT NULL,
    is_compacted INTEGER NOT NULL,
    created_at INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX IF NOT EXISTS updates_of_chapter ON updates (chapter_id, cursor);

  CREATE TABLE IF NOT EXISTS update_keys (
    key TEXT PRIMARY KEY,
    fingerprint TEXT NOT NULL,
    cursor INTEGER NOT NULL
  ) STRICT;

  DROP TABLE IF EXISTS deletions;
  CREATE TABLE IF NOT EXISTS done_deletions (
    command_id TEXT PRIMARY KEY,
    freed_bytes INTEGER NOT NULL
  ) STRICT;
  -- Novels that were deleted for good, and chapters whose texts were: nobody sends anything there any more.
  CREATE TABLE IF NOT EXISTS gone_novels (project_id TEXT PRIMARY KEY) STRICT;
  CREATE TABLE IF NOT EXISTS freed_texts (chapter_id TEXT PRIMARY KEY) STRICT;
`
