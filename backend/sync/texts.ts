import { createHash } from 'node:crypto'
import { Code, ConnectError } from '@connectrpc/connect'
import type { Database } from 'better-sqlite3'
import { nextCursor } from './copies.ts'

interface SentUpdate {
  chapterId: string
  projectId: string
  deviceId: string
  /** Under which it is sent, however often. */
  key: string
  createdAt: number
  bytes: Uint8Array
}

export interface StoredUpdate {
  cursor: number
  deviceId: string
  bytes: Buffer
  isCompacted: 0 | 1
  createdAt: number
}

/** Puts an update at the end of its chapter's stream, and answers where. */
export function appendUpdate(copy: Database, update: SentUpdate, now: number): number {
  return onceForKey(copy, update, '', () => {
    const cursor = nextCursor(copy)
    storeUpdate(copy, update, { cursor, isCompacted: false, createdAt: now })
    return cursor
  })
}

/** Puts one update, the whole text, in the place of all up to `baseCursor`. It says nothing newer than the last of them. */
export function replaceBeginning(copy: Database, snapshot: SentUpdate, baseCursor: number): number {
  return onceForKey(copy, snapshot, String(baseCursor), () => {
    const createdAt = copy
      .prepare('DELETE FROM updates WHERE chapter_id = ? AND cursor = ? RETURNING created_at')
      .pluck()
      .get(snapshot.chapterId, baseCursor) as number | undefined
    if (createdAt === undefined)
      throw new ConnectError('the stream has no update at the base cursor', Code.OutOfRange)
    copy
      .prepare('DELETE FROM updates WHERE chapter_id = ? AND cursor < ?')
      .run(snapshot.chapterId, baseCursor)
    storeUpdate(copy, snapshot, { cursor: baseCursor, isCompacted: true, createdAt })
    return baseCursor
  })
}

function storeUpdate(
  copy: Database,
  { chapterId, deviceId, bytes }: SentUpdate,
  { cursor, isCompacted, createdAt }: { cursor: number; isCompacted: boolean; createdAt: number },
): void {
  copy
    .prepare(
      `INSERT INTO updates (cursor, chapter_id, device_id, bytes, is_compacted, created_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
    )
    .run(cursor, chapterId, deviceId, Buffer.from(bytes), Number(isCompacted), createdAt)
}

/** A text that was deleted with its chapter or novel does not come back without them. */
function assertWanted(copy: Database, { chapterId, projectId }: SentUpdate): void {
  const isFreed = copy
    .prepare(
      'SELECT 1 FROM freed_texts WHERE chapter_id = ? UNION ALL SELECT 1 FROM gone_novels WHERE project_id = ?',
    )
    .get(chapterId, projectId)
  if (isFreed) throw new ConnectError('the chapter was deleted', Code.NotFound)
}

export const isFreedText = (copy: Database, chapterId: string): boolean =>
  copy.prepare('SELECT 1 FROM freed_texts WHERE chapter_id = ?').get(chapterId) !== undefined

/** A key that has been here before answers as it did then. */
function onceForKey(copy: Database, update: SentUpdate, place: string, store: () => number): number {
  assertWanted(copy, update)
  const { key, chapterId, projectId, deviceId, createdAt, bytes } = update
  const fingerprint = createHash('sha256')
    .update(JSON.stringify([chapterId, projectId, deviceId, createdAt, place]))
    .update(bytes)
    .digest('hex')
  const known = copy.prepare('SELECT fingerprint, cursor FROM update_keys WHERE key = ?').get(key) as
    | { fingerprint: string; cursor: number }
    | undefined
  if (known) {
    if (known.fingerprint === fingerprint) return known.cursor
    throw new ConnectError('the key stands for another update', Code.AlreadyExists)
  }
  const cursor = store()
  copy
    .prepare('INSERT INTO update_keys (key, fingerprint, cursor) VALUES (?, ?, ?)')
    .run(key, fingerprint, cursor)
  return cursor
}

export function listUpdatesAfter(
  copy: Database,
  chapterId: string,
  cursor: number,
  limit: number,
): StoredUpdate[] {
  return copy
    .prepare(
      `SELECT cursor, device_id AS deviceId, bytes, is_compacted AS isCompacted, created_at AS createdAt
       FROM updates WHERE chapter_id = ? AND cursor > ? AND length(bytes) > 0 ORDER BY cursor LIMIT ?`,
    )
    .all(chapterId, cursor, limit) as StoredUpdate[]
}

interface HeldText {
  /** Where the stream ends; 0 for one that has never begun. */
  lastCursor: number
  /** Updates that say something, and those of which no more than their place is left. */
  whole: number
  lost: number
}

export function heldTextOf(copy: Database, chapterId: string): HeldText {
  return copy
    .prepare(
      `SELECT coalesce(max(cursor), 0) AS lastCursor, count(*) FILTER (WHERE length(bytes) > 0) AS whole,
         count(*) FILTER (WHERE length(bytes) = 0) AS lost
       FROM updates WHERE chapter_id = ?`,
    )
    .get(chapterId) as HeldText
}
