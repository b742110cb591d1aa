import { type Connection, type Env, noteChange, systemEnv, statement } from '../../../runtime/index.ts'
import { placeOf } from '../../chapters/place.ts'
import { bytesToU8 } from '../body/bytes.ts'
import { getSyncState, upsertSyncState } from './sync-state.ts'

export type JournalOrigin = 'local' | 'remote'

interface JournalEntry {
  /** Whoever makes an update names it once; journaling the same name again changes nothing. */
  id: string
  chapterId: string
  updateBytes: Uint8Array
  updateHash: string
  origin: JournalOrigin
  /** When the cloud knew the update; null while it is still owed. */
  syncedAt: number | null
  createdAt: number
}

interface JournalRow {
  id: string
  localSeq: number
  updateBytes: Uint8Array
  origin: JournalOrigin
  syncedAt: number | null
  createdAt: number
}

/** The name of an update already stands for another one. */
export class JournalMismatchError extends Error {
  override name = 'JournalMismatchError'
  constructor() {
    super('journal id/payload mismatch')
  }
}

/** Whether the chapter is there and not deleted: nobody writes in any other. */
export function isLiveChapter(connection: Connection, chapterId: string): boolean {
  const find = statement(connection, 'SELECT 1 FROM chapters WHERE id = ? AND deleted_at IS NULL')
  return find.get(chapterId) !== undefined
}

/** Tells every window that the chapter says something else. */
export function noteProse(connection: Connection, chapterId: string): void {
  const find = statement(connection, 'SELECT project_id FROM chapters WHERE id = ?').pluck()
  const projectId = find.get(chapterId) as string | undefined
  if (projectId !== undefined) noteChange(connection, projectId, 'prose')
}

export function isJournaled(connection: Connection, updateId: string): boolean {
  return statement(connection, 'SELECT 1 FROM chapter_yjs_journal WHERE id = ?').get(updateId) !== undefined
}

/** Adds an update at the end of its chapter's journal. Runs, like everything here, in the caller's transaction. */
export function appendJournal(
  connection: Connection,
  entry: JournalEntry,
  env: Env = systemEnv,
): { localSeq: number; inserted: boolean } {
  const known = statement(
    connection,
    'SELECT chapter_id AS chapterId, local_seq AS localSeq, update_hash AS updateHash FROM chapter_yjs_journal WHERE id = ?',
  ).get(entry.id) as { chapterId: string; localSeq: number; updateHash: string } | undefined
  if (known) {
    // An answer of "already written" for another chapter's update would let its author's words vanish.
    const isSame = known.chapterId === entry.chapterId && known.updateHash === entry.updateHash
    if (!isSame) throw new JournalMismatchError()
    return { localSeq: known.localSeq, inserted: false }
  }
  const { nextLocalSeq: localSeq } = getSyncState(connection, entry.chapterId)
  statement(
    connection,
    `INSERT INTO chapter_yjs_journal
       (id, chapter_id, local_seq, update_blob, update_hash, origin, synced_at, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    entry.id,
    entry.chapterId,
    localSeq,
    entry.updateBytes,
    entry.updateHash,
    entry.origin,
    entry.syncedAt,
    entry.createdAt,
  )
  upsertSyncState(connection, entry.chapterId, { nextLocalSeq: localSeq + 1 }, env)
  if (entry.origin === 'local') {
    statement(
      connection,
      'UPDATE chapter_yjs_sync_state SET last_local_edit_at = ? WHERE chapter_id = ?',
    ).run(entry.createdAt, entry.chapterId)
  }
  return { localSeq, inserted: true }
}

const ROW_COLUMNS = `id, local_seq AS localSeq, update_blob AS updateBytes, origin, synced_at AS syncedAt,
  created_at AS createdAt`

const toJournalRow = (row: JournalRow): JournalRow => ({
  ...row,
  updateBytes: bytesToU8(row.updateBytes),
  origin: row.origin === 'remote' ? 'remote' : 'local',
})

/** What has to be applied to the stored state of a chapter, in this order, to have its body. */
export function listReplayJournal(connection: Connection, chapterId: string): JournalRow[] {
  return listJournalAfter(connection, chapterId, getSyncState(connection, chapterId).checkpointSeq)
}

export function listJournalAfter(connection: Connection, chapterId: string, localSeq: number): JournalRow[] {
  const rows = statement(
    connection,
    `SELECT ${ROW_COLUMNS} FROM chapter_yjs_journal WHERE chapter_id = ? AND local_seq > ? ORDER BY local_seq`,
  ).all(chapterId, localSeq) as JournalRow[]
  return rows.map(toJournalRow)
}

/** What the cloud is still owed of a chapter. */
export function listPushPending(connection: Connection, chapterId: string, limit: number): JournalRow[] {
  const rows = statement(
    connection,
    `SELECT ${ROW_COLUMNS} FROM chapter_yjs_journal
     WHERE chapter_id = ? AND synced_at IS NULL ORDER BY local_seq LIMIT ?`,
  ).all(chapterId, limit) as JournalRow[]
  return rows.map(toJournalRow)
}

export function hasUnfoldedJournal(connection: Connection, chapterId: string): boolean {
  const { checkpointSeq } = getSyncState(connection, chapterId)
  const newest = statement(connection, 'SELECT max(local_seq) FROM chapter_yjs_journal WHERE chapter_id = ?')
    .pluck()
    .get(chapterId) as number | null
  return newest !== null && newest > checkpointSeq
}

/** The chapters of a novel whose stored text lags behind what was written, in chapter order. */
export function listChaptersWithUnfoldedJournal(
  connection: Connection,
  projectId: string,
  chapterIds: readonly string[] = [],
): string[] {
  return statement(
    connection,
    `SELECT chapters.id FROM chapters
     LEFT JOIN chapter_yjs_sync_state AS state ON state.chapter_id = chapters.id
     WHERE chapters.project_id = ? AND chapters.deleted_at IS NULL
       AND (? OR chapters.id IN (SELECT value FROM json_each(?)))
       AND EXISTS (
         SELECT 1 FROM chapter_yjs_journal AS journal
         WHERE journal.chapter_id = chapters.id AND journal.local_seq > coalesce(state.checkpoint_seq, 0)
       )
     ORDER BY ${placeOf('chapters')}`,
  )
    .pluck()
    .all(projectId, chapterIds.length === 0 ? 1 : 0, JSON.stringify(chapterIds)) as string[]
}
