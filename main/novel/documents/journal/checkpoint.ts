import { type Connection, type Env, systemEnv, statement } from '../../../runtime/index.ts'
import { hashChapterContent } from '../../chapters/chapter-row.ts'
import { sha256 } from '../body/bytes.ts'
import { projectYjsState } from '../body/states.ts'
import { isLiveChapter, listReplayJournal } from './journal.ts'
import { storedRevision } from './revision.ts'
import { upsertSyncState } from './sync-state.ts'

interface ChapterCheckpoint {
  chapterId: string
  yjsState: Uint8Array
  content: string
  plainText: string
  wordCount: number
  /** The state holds every journaled update up to this one. */
  targetSeq: number
}

/**
 * Stores the body as it is now and forgets the updates that it holds, unless the cloud still needs them.
 * This is no change of the chapter's metadata, so neither its version nor its date moves.
 */
export function writeCheckpoint(
  connection: Connection,
  { chapterId, yjsState, content, plainText, wordCount, targetSeq }: ChapterCheckpoint,
  env: Env = systemEnv,
): void {
  if (isLiveChapter(connection, chapterId)) {
    const revision = storedRevision(connection, chapterId, { wordCount, checkpointSeq: targetSeq })
    statement(
      connection,
      `UPDATE chapters SET yjs_state = ?, content = ?, plain_text = ?, text_hash = ?, word_count = ?, body_revision = ?
       WHERE id = ?`,
    ).run(yjsState, content, plainText, hashChapterContent(plainText), wordCount, revision, chapterId)
  }
  upsertSyncState(connection, chapterId, { checkpointSeq: targetSeq }, env)
  deleteFoldedPushed(connection, chapterId, targetSeq)
}

/**
 * How many words the chapter has without what its author wrote since its text was stored; undefined when that text tells. What
 * others write is stored as soon as it comes. Should the program have died before, it comes first in the journal.
 */
export function countWordsWithOthers(connection: Connection, chapterId: string): number | undefined {
  const journal = listReplayJournal(connection, chapterId)
  const theirs = journal.slice(0, journal.findLastIndex(({ origin }) => origin === 'remote') + 1)
  if (theirs.length === 0) return undefined
  const stored = statement(
    connection,
    'SELECT yjs_state FROM chapters WHERE id = ? AND length(yjs_state) > 0',
  )
    .pluck()
    .all(chapterId) as Buffer[]
  return projectYjsState(...stored, ...theirs.map(({ updateBytes }) => updateBytes)).wordCount
}

/**
 * Begins the journal of a new chapter that has a body already: its whole state is the first update, which the
 * cloud is owed and the row holds.
 */
export function journalFinishedBody(
  connection: Connection,
  chapterId: string,
  yjsState: Uint8Array,
  env: Env = systemEnv,
): void {
  const now = env.now()
  statement(
    connection,
    `INSERT INTO chapter_yjs_journal (id, chapter_id, local_seq, update_blob, update_hash, origin, created_at)
     VALUES (?, ?, 1, ?, ?, 'local', ?)`,
  ).run(env.uuid(), chapterId, yjsState, sha256(yjsState), now)
  statement(
    connection,
    `INSERT INTO chapter_yjs_sync_state (
       chapter_id, checkpoint_seq, next_local_seq, last_local_edit_at, updated_at
     ) VALUES (?, 1, 2, ?, ?)`,
  ).run(chapterId, now, now)
}

export function deleteFoldedPushed(connection: Connection, chapterId: string, targetSeq: number): number {
  return statement(
    connection,
    'DELETE FROM chapter_yjs_journal WHERE chapter_id = ? AND local_seq <= ? AND synced_at IS NOT NULL',
  ).run(chapterId, targetSeq).changes
}

/** Takes the body of a deleted chapter away; whoever may want it back has captured it before. */
export function purgeChapterYjsLocal(connection: Connection, chapterId: string): void {
  const exists = statement(connection, 'SELECT 1 FROM chapters WHERE id = ?').get(chapterId)
  if (!exists) return
  const revision = storedRevision(connection, chapterId, { wordCount: 0, checkpointSeq: 0 })
  statement(connection, 'DELETE FROM chapter_yjs_journal WHERE chapter_id = ?').run(chapterId)
  statement(connection, 'DELETE FROM chapter_yjs_sync_state WHERE chapter_id = ?').run(chapterId)
  statement(connection, 'DELETE FROM chapter_unsettled_updates WHERE chapter_id = ?').run(chapterId)
  statement(connection, 'DELETE FROM chapter_cloud_texts WHERE chapter_id = ?').run(chapterId)
  // The stored text goes too: a chapter that the cloud brings back gets its body from there, and would have
  // it twice if the old text seeded another.
  statement(
    connection,
    `UPDATE chapters SET yjs_state = NULL, content = NULL, plain_text = NULL, text_hash = NULL, word_count = 0,
       body_revision = ?
     WHERE id = ?`,
  ).run(revision, chapterId)
}
