import { type Connection, statement } from '../../runtime/index.ts'
import { LONG_STREAM_BYTES, LONG_STREAM_UPDATES } from './limits.ts'

export interface TargetChapter {
  id: string
  projectId: string
}

/** The cloud has nothing of its text, which stands in `content` alone where nobody has opened the chapter for long. */
const IS_NEW_TO_CLOUD = `(
  coalesce(state.server_cursor, '0') = '0'
  AND (length(chapters.yjs_state) > 0 OR trim(chapters.content) <> '')
)`

/**
 * What a chapter owes the cloud or is owed: words that were written here, words that wait there, or its whole text. After
 * a failure it is asked once more, although an editor may have read meanwhile what was missing: the failure is told until then.
 */
const OWES = `(
  coalesce(state.pull_pending, 0)
  OR EXISTS (SELECT 1 FROM chapter_unsettled_updates AS unsettled WHERE unsettled.chapter_id = chapters.id)
  OR EXISTS (
    SELECT 1 FROM chapter_yjs_journal AS journal WHERE journal.chapter_id = chapters.id AND journal.synced_at IS NULL
  )
  OR ${IS_NEW_TO_CLOUD}
  OR EXISTS (
    SELECT 1 FROM sync_run_state AS failed WHERE failed.owner_user_id = @owner AND failed.channel = 'yjs'
      AND failed.scope_id = chapters.id AND failed.failure_code IS NOT NULL
  )
)`

/** One that has failed waits for its time, or for the author. One that was refused waited for them in earlier versions. */
const MAY_RUN = `NOT EXISTS (
  SELECT 1 FROM sync_run_state AS run
  WHERE run.owner_user_id = @owner AND run.channel = 'yjs' AND run.scope_id = chapters.id
    AND run.failure_code IS NOT NULL
    AND (run.retry_at > @now OR (run.retry_at IS NULL AND run.failure_code <> 'permission'))
)`

/**
 * Those of a novel in the bin, too: it may be restored on another computer. Every id is longer than none: that is said so that
 * SQLite takes the index that spares it the texts.
 */
const LIVE_CHAPTERS = `chapters
  LEFT JOIN chapter_yjs_sync_state AS state ON state.chapter_id = chapters.id
  WHERE chapters.deleted_at IS NULL AND chapters.id > ''`

interface Moment {
  owner: string
  now: number
}

/** Chapters that can be worked on now, the latest first. */
export function listConvergenceTargets(
  connection: Connection,
  moment: Moment & { limit: number },
): TargetChapter[] {
  return statement(
    connection,
    `SELECT chapters.id, chapters.project_id AS projectId FROM ${LIVE_CHAPTERS} AND ${OWES} AND ${MAY_RUN}
     ORDER BY state.last_local_edit_at DESC, chapters.id LIMIT @limit`,
  ).all(moment) as TargetChapter[]
}

/** Those of the given chapters that have more in the cloud, and whose own words must wait. */
export function listHeldChapters(
  connection: Connection,
  ids: readonly string[],
  moment: Moment,
): TargetChapter[] {
  return statement(
    connection,
    `SELECT chapters.id, chapters.project_id AS projectId FROM ${LIVE_CHAPTERS}
     AND chapters.id IN (SELECT value FROM json_each(@ids)) AND state.pull_pending AND NOT (${MAY_RUN})`,
  ).all({ ids: JSON.stringify(ids), ...moment }) as TargetChapter[]
}

/** Whether more is to be done than to bring away what is being typed. */
export function owesWholeTexts(connection: Connection, moment: Moment): boolean {
  const find = `SELECT 1 FROM ${LIVE_CHAPTERS} AND ${MAY_RUN} AND (
    coalesce(state.pull_pending, 0) OR ${IS_NEW_TO_CLOUD}
  ) LIMIT 1`
  return statement(connection, find).get(moment) !== undefined
}

/** Chapters whose streams are much longer than their texts, and in which nobody has written since the given time. */
export function listLongStreams(connection: Connection, quietSince: number): TargetChapter[] {
  return statement(
    connection,
    `SELECT chapters.id, chapters.project_id AS projectId FROM ${LIVE_CHAPTERS} AND state.updated_at < ? AND (
       state.synced_count_since_snapshot >= ${LONG_STREAM_UPDATES}
       OR state.synced_bytes_since_snapshot >= max(${LONG_STREAM_BYTES}, state.last_snapshot_bytes)
     )`,
  ).all(quietSince) as TargetChapter[]
}

export interface CheckedChapter extends TargetChapter {
  /** How far its stream was read. */
  cursor: string
}

/** Some chapters behind a given one, with how far each has been read. */
export function listChaptersToCheck(
  connection: Connection,
  afterId: string,
  limit: number,
): CheckedChapter[] {
  return statement(
    connection,
    `SELECT chapters.id, chapters.project_id AS projectId, coalesce(state.server_cursor, '0') AS cursor
     FROM ${LIVE_CHAPTERS} AND chapters.id > ? ORDER BY chapters.id LIMIT ?`,
  ).all(afterId, limit) as CheckedChapter[]
}

/** Those of the given chapters that are not deleted. */
export function listGivenChapters(connection: Connection, ids: readonly string[]): CheckedChapter[] {
  return statement(
    connection,
    `SELECT chapters.id, chapters.project_id AS projectId, coalesce(state.server_cursor, '0') AS cursor
     FROM ${LIVE_CHAPTERS} AND chapters.id IN (SELECT value FROM json_each(?))`,
  ).all(JSON.stringify(ids)) as CheckedChapter[]
}

const someOf =
  (condition: string) =>
  (connection: Connection, chapterIds: readonly string[]): boolean => {
    const find = `SELECT 1 FROM ${LIVE_CHAPTERS} AND chapters.id IN (SELECT value FROM json_each(?)) AND (${condition}) LIMIT 1`
    return statement(connection, find).get(JSON.stringify(chapterIds)) !== undefined
  }

const NEVER_READ = 'coalesce(state.pull_pending, 1)'

/** Whether the stream of any of these chapters was never read to its end. */
export const hasNeverPulled = someOf(NEVER_READ)
/** The same, or it has yet to get the words that the chapter's row tells of. */
export const awaitsWords = someOf(`${NEVER_READ} OR (state.server_cursor = '0' AND chapters.word_count > 0)`)
/** Whether nobody has ever sent the text of any of these chapters. */
export const lacksText = someOf("coalesce(state.server_cursor, '0') = '0'")

/** The cloud has more of this chapter than was read. */
export function notePullPending(connection: Connection, chapterId: string): void {
  statement(
    connection,
    `INSERT INTO chapter_yjs_sync_state (chapter_id, pull_pending, updated_at) VALUES (?, 1, 0)
     ON CONFLICT (chapter_id) DO UPDATE SET pull_pending = 1`,
  ).run(chapterId)
}

/** Here and in the cloud the chapter says the same. */
export function noteInLine(connection: Connection, chapterId: string, now: number): void {
  statement(connection, 'UPDATE chapter_yjs_sync_state SET last_pushed_at = ? WHERE chapter_id = ?').run(
    now,
    chapterId,
  )
}
