import { type Connection, type Env, systemEnv, statement } from '../../../runtime/index.ts'

/** How far a chapter's journal has been folded into its stored state, and pulled from the cloud. */
interface ChapterSyncCursor {
  serverCursor: string
  /** The stored state holds every update up to here. */
  checkpointSeq: number
  nextLocalSeq: number
}

export function getSyncState(connection: Connection, chapterId: string): ChapterSyncCursor {
  const row = statement(
    connection,
    `SELECT server_cursor AS serverCursor, checkpoint_seq AS checkpointSeq, next_local_seq AS nextLocalSeq
     FROM chapter_yjs_sync_state WHERE chapter_id = ?`,
  ).get(chapterId) as ChapterSyncCursor | undefined
  return row ?? { serverCursor: '0', checkpointSeq: 0, nextLocalSeq: 1 }
}

/** The chapters whose rows lack words that their journals hold. */
export function listLaggingChapters(connection: Connection): string[] {
  return statement(
    connection,
    `SELECT chapter_id FROM chapter_yjs_sync_state JOIN chapters ON chapters.id = chapter_id
     WHERE next_local_seq > checkpoint_seq + 1 AND deleted_at IS NULL`,
  )
    .pluck()
    .all() as string[]
}

export function upsertSyncState(
  connection: Connection,
  chapterId: string,
  patch: Partial<ChapterSyncCursor>,
  env: Env = systemEnv,
): void {
  const next = { ...getSyncState(connection, chapterId), ...patch }
  // An update numbered below the fold would never be applied again.
  const nextLocalSeq = Math.max(next.nextLocalSeq, next.checkpointSeq + 1)
  statement(
    connection,
    `INSERT INTO chapter_yjs_sync_state (chapter_id, server_cursor, checkpoint_seq, next_local_seq, updated_at)
     VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (chapter_id) DO UPDATE SET
       server_cursor = excluded.server_cursor,
       checkpoint_seq = excluded.checkpoint_seq,
       next_local_seq = excluded.next_local_seq,
       updated_at = excluded.updated_at`,
  ).run(chapterId, next.serverCursor, next.checkpointSeq, nextLocalSeq, env.now())
}

/** What has come into a chapter's stream in the cloud. */
export interface StreamGrowth {
  /** The length of a snapshot, behind which the rest stands; undefined without one. */
  snapshotBytes?: number
  count: number
  bytes: number
}

/** Counts how long a chapter's stream in the cloud has grown since its last snapshot. */
export function noteInStream(
  connection: Connection,
  chapterId: string,
  { snapshotBytes, count, bytes }: StreamGrowth,
  env: Env = systemEnv,
): void {
  statement(
    connection,
    `UPDATE chapter_yjs_sync_state SET
       last_snapshot_bytes = coalesce(@snapshotBytes, last_snapshot_bytes),
       synced_count_since_snapshot = iif(@snapshotBytes IS NULL, synced_count_since_snapshot, 0) + @count,
       synced_bytes_since_snapshot = iif(@snapshotBytes IS NULL, synced_bytes_since_snapshot, 0) + @bytes,
       updated_at = @now
     WHERE chapter_id = @chapterId`,
  ).run({ chapterId, snapshotBytes: snapshotBytes ?? null, count, bytes, now: env.now() })
}

interface ChapterSyncTimes {
  lastLocalEditAt: number | null
  lastPushedAt: number | null
  pendingPushCount: number
}

export function getChapterSyncTimes(connection: Connection, chapterId: string): ChapterSyncTimes {
  const row = statement(
    connection,
    `SELECT last_local_edit_at AS lastLocalEditAt, last_pushed_at AS lastPushedAt,
       snapshot_pending OR pull_pending OR server_cursor = '0' AS owesMore
     FROM chapter_yjs_sync_state WHERE chapter_id = ?`,
  ).get(chapterId) as
    | { lastLocalEditAt: number | null; lastPushedAt: number | null; owesMore: number }
    | undefined
  const unpushed = statement(
    connection,
    `SELECT (
       SELECT count(*) FROM chapter_yjs_journal
       WHERE chapter_id = @chapterId AND synced_at IS NULL AND origin = 'local'
     ) + (SELECT count(*) FROM chapter_unsettled_updates WHERE chapter_id = @chapterId)`,
  )
    .pluck()
    .get({ chapterId }) as number
  return {
    lastLocalEditAt: row?.lastLocalEditAt ?? null,
    lastPushedAt: row?.lastPushedAt ?? null,
    // To the cloud, a chapter of which nothing is known is new.
    pendingPushCount: unpushed + (row?.owesMore ?? 1),
  }
}
