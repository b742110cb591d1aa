import { type Connection, type Env, systemEnv, statement } from '../../../runtime/index.ts'
import { mergeOwedUpdates, readSettledText } from '../cloud/unsettled.ts'
import { JOURNAL_MAX_BYTES, JOURNAL_MAX_ROWS, JOURNAL_TARGET_BYTES, JOURNAL_TARGET_ROWS } from '../limits.ts'
import { deleteFoldedPushed } from './checkpoint.ts'
import { getSyncState } from './sync-state.ts'

interface JournalMeasure {
  rows: number
  bytes: number
}

export interface TrimOutcome {
  before: JournalMeasure
  after: JournalMeasure
  prunedSynced: number
  discardedUnpushed: number
  discardedThroughSeq: number
  withinBounds: boolean
}

export function measureChapterJournal(connection: Connection, chapterId: string): JournalMeasure {
  return statement(
    connection,
    `SELECT count(*) AS rows, coalesce(sum(length(update_blob)), 0) AS bytes
     FROM chapter_yjs_journal WHERE chapter_id = ?`,
  ).get(chapterId) as JournalMeasure
}

export const exceedsJournalBounds = ({ rows, bytes }: JournalMeasure): boolean =>
  rows > JOURNAL_MAX_ROWS || bytes > JOURNAL_MAX_BYTES

const withinTrimTarget = ({ rows, bytes }: JournalMeasure): boolean =>
  rows <= JOURNAL_TARGET_ROWS && bytes <= JOURNAL_TARGET_BYTES

/**
 * Makes an overgrown journal small again. Only updates that the stored state holds ever go, so no text is
 * lost; when the cloud had not seen them yet, it will get the whole chapter instead.
 */
export function trimChapterJournalToBounds(
  connection: Connection,
  chapterId: string,
  env: Env = systemEnv,
): TrimOutcome {
  const before = measureChapterJournal(connection, chapterId)
  if (!exceedsJournalBounds(before)) {
    return {
      before,
      after: before,
      prunedSynced: 0,
      discardedUnpushed: 0,
      discardedThroughSeq: 0,
      withinBounds: true,
    }
  }
  // What the cloud is still owed of a chapter that it knows goes there, and not a word less. One with a settled text is on
  // its way there, even if nothing has arrived yet: nobody would send it whole again.
  const isKnown = getSyncState(connection, chapterId).serverCursor !== '0'
  if (isKnown || readSettledText(connection, chapterId)) mergeOwedUpdates(connection, chapterId, env)
  const prunedSynced = pruneSyncedFolded(connection, chapterId)
  let after = measureChapterJournal(connection, chapterId)
  let discarded = { discardedRows: 0, throughSeq: 0 }
  const target = exceedsJournalBounds(after) ? pickDiscardTarget(connection, chapterId, after) : 0
  if (target > 0) {
    discarded = discardUnpushedFolded(connection, chapterId, target, env)
    after = measureChapterJournal(connection, chapterId)
  }
  return {
    before,
    after,
    prunedSynced,
    discardedUnpushed: discarded.discardedRows,
    discardedThroughSeq: discarded.throughSeq,
    withinBounds: !exceedsJournalBounds(after),
  }
}

export function pruneSyncedFolded(connection: Connection, chapterId: string): number {
  return deleteFoldedPushed(connection, chapterId, getSyncState(connection, chapterId).checkpointSeq)
}

/** The end of the shortest run of old updates whose loss makes the journal small enough; 0 when there is none. */
export function pickDiscardTarget(
  connection: Connection,
  chapterId: string,
  current: JournalMeasure,
): number {
  const { checkpointSeq } = getSyncState(connection, chapterId)
  const candidates = statement(
    connection,
    `SELECT local_seq AS localSeq, length(update_blob) AS size FROM chapter_yjs_journal
     WHERE chapter_id = ? AND local_seq <= ? AND synced_at IS NULL ORDER BY local_seq`,
  ).all(chapterId, checkpointSeq) as { localSeq: number; size: number }[]
  let { rows, bytes } = current
  let target = 0
  for (const { localSeq, size } of candidates) {
    rows -= 1
    bytes -= size
    target = localSeq
    if (withinTrimTarget({ rows, bytes })) break
  }
  return target
}

export function discardUnpushedFolded(
  connection: Connection,
  chapterId: string,
  targetSeq: number,
  env: Env = systemEnv,
): { discardedRows: number; throughSeq: number } {
  const ceiling = Math.min(targetSeq, getSyncState(connection, chapterId).checkpointSeq)
  const throughSeq = statement(
    connection,
    'SELECT max(local_seq) FROM chapter_yjs_journal WHERE chapter_id = ? AND local_seq <= ? AND synced_at IS NULL',
  )
    .pluck()
    .get(chapterId, ceiling) as number | null
  if (throughSeq === null) return { discardedRows: 0, throughSeq: 0 }
  const { changes } = statement(
    connection,
    'DELETE FROM chapter_yjs_journal WHERE chapter_id = ? AND local_seq <= ? AND synced_at IS NULL',
  ).run(chapterId, throughSeq)
  statement(
    connection,
    `UPDATE chapter_yjs_sync_state SET
       discarded_unpushed_through_seq = max(discarded_unpushed_through_seq, ?), updated_at = ?
     WHERE chapter_id = ?`,
  ).run(throughSeq, env.now(), chapterId)
  return { discardedRows: changes, throughSeq }
}
