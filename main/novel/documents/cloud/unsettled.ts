import * as Y from 'yjs'
import { type Connection, type Env, statement, systemEnv } from '../../../runtime/index.ts'
import { bytesToU8 } from '../body/bytes.ts'
import { deleteFoldedPushed } from '../journal/checkpoint.ts'
import { listPushPending } from '../journal/journal.ts'
import { getSyncState } from '../journal/sync-state.ts'
import { MERGED_BYTES, MERGED_ROWS } from '../limits.ts'

// What is written here is unsettled until the cloud's stream has brought it back. Only then it is known what others had
// written before it. As long as anything of a chapter is unsettled, the text as the cloud has it is kept beside the chapter's
// own: it tells whose words a deletion would take along unseen.

/** An update as it is sent, however often. Its bytes never change. */
export interface UnsettledUpdate {
  /** The key under which the cloud knows it. */
  id: string
  bytes: Uint8Array
  createdAt: number
}

/** What an edit that changes nothing is journaled as: the library can apply it, unlike no bytes at all. */
export const EMPTY_UPDATE = new Uint8Array([0, 0])
const isEmpty = (update: Uint8Array) => update.length === 2 && update[0] === 0 && update[1] === 0

/** The text as the cloud had it when it was last pulled; undefined while the chapter itself says just that. */
export function readSettledText(connection: Connection, chapterId: string): Uint8Array | undefined {
  const state = statement(connection, 'SELECT yjs_state FROM chapter_cloud_texts WHERE chapter_id = ?')
    .pluck()
    .get(chapterId) as Buffer | undefined
  return state && bytesToU8(state)
}

export function writeSettledText(connection: Connection, chapterId: string, state: Uint8Array): void {
  statement(
    connection,
    'INSERT OR REPLACE INTO chapter_cloud_texts (chapter_id, yjs_state) VALUES (?, ?)',
  ).run(chapterId, state)
}

/** Nothing is unsettled any more. */
export function dropSettledText(connection: Connection, chapterId: string): void {
  statement(connection, 'DELETE FROM chapter_cloud_texts WHERE chapter_id = ?').run(chapterId)
}

/**
 * Called with the chapter as it is before something is written here: as long as nothing was unsettled, that is what the
 * cloud has. A chapter that the cloud has never seen has no such text.
 */
export function keepSettledText(connection: Connection, chapterId: string, before: Y.Doc): void {
  const mustKeep = statement(
    connection,
    `SELECT 1 FROM chapter_yjs_sync_state AS state
     WHERE chapter_id = ? AND server_cursor <> '0'
       AND NOT EXISTS (SELECT 1 FROM chapter_cloud_texts AS text WHERE text.chapter_id = state.chapter_id)`,
  ).get(chapterId)
  if (mustKeep) writeSettledText(connection, chapterId, Y.encodeStateAsUpdate(before))
}

/** To a cloud that has never seen the chapter the whole text is new. Nothing happens when it has, or when there is none. */
export function beginInCloud(
  connection: Connection,
  chapterId: string,
  doc: Y.Doc,
  env: Env = systemEnv,
): void {
  const { serverCursor } = getSyncState(connection, chapterId)
  if (serverCursor !== '0' || doc.store.clients.size === 0) return
  if (readSettledText(connection, chapterId)) return
  writeSettledText(connection, chapterId, EMPTY_UPDATE)
  addUnsettled(connection, chapterId, {
    id: env.uuid(),
    bytes: Y.encodeStateAsUpdate(doc),
    createdAt: env.now(),
  })
  markTaken(connection, chapterId, Number.MAX_SAFE_INTEGER, env)
}

export function listUnsettled(connection: Connection, chapterId: string): UnsettledUpdate[] {
  const rows = statement(
    connection,
    `SELECT id, update_blob AS bytes, created_at AS createdAt FROM chapter_unsettled_updates
     WHERE chapter_id = ? ORDER BY position`,
  ).all(chapterId) as UnsettledUpdate[]
  return rows.map((row) => ({ ...row, bytes: bytesToU8(row.bytes) }))
}

function addUnsettled(connection: Connection, chapterId: string, update: UnsettledUpdate): void {
  statement(
    connection,
    'INSERT INTO chapter_unsettled_updates (id, chapter_id, update_blob, created_at) VALUES (?, ?, ?, ?)',
  ).run(update.id, chapterId, update.bytes, update.createdAt)
}

export function settleUpdate(connection: Connection, id: string): void {
  statement(connection, 'DELETE FROM chapter_unsettled_updates WHERE id = ?').run(id)
}

export function hasUnsettled(connection: Connection, chapterId: string): boolean {
  const find = `SELECT 1 FROM chapter_unsettled_updates WHERE chapter_id = @chapterId
    UNION ALL SELECT 1 FROM chapter_yjs_journal WHERE chapter_id = @chapterId AND synced_at IS NULL LIMIT 1`
  return statement(connection, find).get({ chapterId }) !== undefined
}

/**
 * Makes few updates of what was journaled since the last time, so that an offline day is neither a long journal nor many
 * calls. The journal need not keep those rows for the cloud any more.
 */
export function mergeOwedUpdates(connection: Connection, chapterId: string, env: Env = systemEnv): void {
  for (;;) {
    const rows = fitting(listPushPending(connection, chapterId, MERGED_ROWS))
    const last = rows.at(-1)
    if (!last) break
    const written = rows.map(({ updateBytes }) => updateBytes).filter((update) => !isEmpty(update))
    if (written.length > 0) {
      const bytes = written.length === 1 ? written[0]! : Y.mergeUpdates(written)
      addUnsettled(connection, chapterId, { id: env.uuid(), bytes, createdAt: last.createdAt })
    }
    markTaken(connection, chapterId, last.localSeq, env)
  }
  deleteFoldedPushed(connection, chapterId, getSyncState(connection, chapterId).checkpointSeq)
  if (!hasUnsettled(connection, chapterId)) dropSettledText(connection, chapterId)
}

function fitting<Row extends { updateBytes: Uint8Array }>(rows: readonly Row[]): Row[] {
  let bytes = 0
  return rows.filter(({ updateBytes }, index) => (bytes += updateBytes.length) <= MERGED_BYTES || index === 0)
}

function markTaken(connection: Connection, chapterId: string, throughSeq: number, env: Env): void {
  statement(
    connection,
    'UPDATE chapter_yjs_journal SET synced_at = ? WHERE chapter_id = ? AND synced_at IS NULL AND local_seq <= ?',
  ).run(env.now(), chapterId, throughSeq)
}

/** How far the stream has been read while the chapter says just what stands there; undefined while anything is unsettled. */
export function findSettledCursor(connection: Connection, chapterId: string): string | undefined {
  const { serverCursor } = getSyncState(connection, chapterId)
  return serverCursor === '0' || hasUnsettled(connection, chapterId) ? undefined : serverCursor
}

/**
 * The cloud has lost a chapter, or all of them. What it held is new to it again, with everything else. Where anything is
 * unsettled, the text as the cloud had it goes first: in one piece with a deletion, it would take along what others had written.
 */
export function forgetCloudTexts(
  connection: Connection,
  chapterId: string | null,
  env: Env = systemEnv,
): void {
  const texts = connection
    .prepare(
      'SELECT chapter_id AS id, yjs_state AS state FROM chapter_cloud_texts WHERE chapter_id = ? OR ? IS NULL',
    )
    .all(chapterId, chapterId) as { id: string; state: Buffer }[]
  const unsettled = new Map(texts.map(({ id }) => [id, listUnsettled(connection, id)]))
  connection
    .prepare('DELETE FROM chapter_unsettled_updates WHERE chapter_id = ? OR ? IS NULL')
    .run(chapterId, chapterId)
  for (const { id, state } of texts) {
    const before = { bytes: bytesToU8(state), createdAt: env.now() }
    for (const update of [before, ...unsettled.get(id)!])
      if (!isEmpty(update.bytes)) addUnsettled(connection, id, { ...update, id: env.uuid() })
    writeSettledText(connection, id, EMPTY_UPDATE)
  }
  connection
    .prepare(
      `UPDATE chapter_yjs_sync_state SET
         server_cursor = '0', pull_pending = 0, last_snapshot_bytes = 0, synced_count_since_snapshot = 0,
         synced_bytes_since_snapshot = 0
       WHERE chapter_id = ? OR ? IS NULL`,
    )
    .run(chapterId, chapterId)
}

/** Whether a chapter has words that no other computer can have. */
export function hasUnsentText(connection: Connection, chapterId: string): boolean {
  const neverSent = `SELECT 1 FROM chapters LEFT JOIN chapter_yjs_sync_state AS state ON state.chapter_id = chapters.id
    WHERE chapters.id = ? AND coalesce(state.server_cursor, '0') = '0' AND chapters.word_count > 0
      AND chapters.text_hash IS NOT NULL`
  return hasUnsettled(connection, chapterId) || statement(connection, neverSent).get(chapterId) !== undefined
}
