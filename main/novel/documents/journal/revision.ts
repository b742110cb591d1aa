import { type Connection, statement } from '../../../runtime/index.ts'
import { LARGE_CHAPTER_WORDS } from '../limits.ts'

/**
 * The revision of a chapter body grows by one with every update that is journaled. It is the number in
 * `chapters.body_revision`, with one exception: that row also holds the whole text, and SQLite copies all
 * of a row to change one number of it, so in a very long chapter every key would cost milliseconds. There
 * the number stands still between two checkpoints, and the updates journaled since are counted instead.
 */
const REVISION = `body_revision + CASE WHEN coalesce(word_count, 0) < ${LARGE_CHAPTER_WORDS} THEN 0 ELSE (
    SELECT count(*) FROM chapter_yjs_journal AS journal
    WHERE journal.chapter_id = chapters.id AND journal.origin = 'local' AND journal.local_seq > coalesce((
      SELECT checkpoint_seq FROM chapter_yjs_sync_state AS state WHERE state.chapter_id = chapters.id
    ), 0)
  ) END`

export function getBodyRevision(connection: Connection, chapterId: string): number {
  const revision = statement(connection, `SELECT ${REVISION} FROM chapters WHERE id = ?`)
    .pluck()
    .get(chapterId)
  if (typeof revision !== 'number') throw new Error(`Chapter does not exist: ${chapterId}`)
  return revision
}

/** Counts the update that was just journaled, and answers the new revision. */
export function bumpBodyRevision(
  connection: Connection,
  chapterId: string,
  origin: 'local' | 'remote' = 'local',
): number {
  statement(
    connection,
    `UPDATE chapters SET body_revision = body_revision + 1
     WHERE id = ? AND (? OR coalesce(word_count, 0) < ${LARGE_CHAPTER_WORDS})`,
  ).run(chapterId, origin === 'remote' ? 1 : 0)
  return getBodyRevision(connection, chapterId)
}

/** What `body_revision` has to say once the chapter has these words and is folded up to `checkpointSeq`. */
export function storedRevision(
  connection: Connection,
  chapterId: string,
  { wordCount, checkpointSeq }: { wordCount: number; checkpointSeq: number },
): number {
  const revision = getBodyRevision(connection, chapterId)
  if (wordCount < LARGE_CHAPTER_WORDS) return revision
  const countedByRows = statement(
    connection,
    `SELECT count(*) FROM chapter_yjs_journal WHERE chapter_id = ? AND local_seq > ? AND origin = 'local'`,
  )
    .pluck()
    .get(chapterId, checkpointSeq) as number
  return revision - countedByRows
}
