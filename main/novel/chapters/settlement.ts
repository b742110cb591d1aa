/*
 * Keeps the mark that ties a chapter's text to the story ledger and reports where the two have
 * come apart. Settling copies text_hash into continuity_content_hash, invalidating clears it, and
 * both record the chapter in the sync outbox. The readers pass the stored row to
 * continuitySyncState and act on its answer: one lists chapters shortly before a place that still
 * need settling, another measures what the ledger holds from a text that has since changed.
 */
import type { ContinuitySyncState } from '../../../shared/novel/index.ts'
import { type Connection, type Env, runInTransaction, systemEnv } from '../../runtime/index.ts'
import { recordEntityUpdate } from '../../sync/outbox/index.ts'
import { CHAPTER_LEDGER_TABLES } from '../recovery/index.ts'
import { continuitySyncState, type DetailRow, NO_TEXT } from './chapter-row.ts'
import { beforePlace, type ChapterPlace, isBefore, latestFirst } from './place.ts'

// A chapter is settled when its facts have been written into the story ledger. The mark names the text they
// were taken from, so a later edit shows by itself.

const MAX_DANGLING_STATE_SAMPLES = 5

type SettlementRow = Pick<
  DetailRow,
  'id' | 'project_id' | 'title' | 'order_index' | 'text_hash' | 'continuity_content_hash'
>

/**
 * Ends inside a WHERE clause, so each query appends its own conditions with AND, and deleted
 * chapters are left out of them all.
 */
const SETTLEMENTS = `
  SELECT id, project_id, title, order_index, text_hash, continuity_content_hash
  FROM chapters WHERE deleted_at IS NULL`

export function readSettlement(connection: Connection, chapterId: string): ContinuitySyncState | null {
  const chapter = connection.prepare(`${SETTLEMENTS} AND id = ?`).get(chapterId) as SettlementRow | undefined
  return chapter ? continuitySyncState(chapter) : null
}

/** Marks the chapter's stored text as the one that the ledger holds. */
export function markChapterSynced(
  connection: Connection,
  givenProjectId: string,
  givenChapterId: string,
  env: Env = systemEnv,
): { success: true; chapterId: string; syncedContentHash: string; syncedAt: number } {
  const projectId = givenProjectId.trim()
  const chapterId = givenChapterId.trim()
  if (!projectId) throw new Error('该工具需要在某本小说内使用。')
  if (!chapterId) throw new Error('章节 id 不能为空。')
  const chapter = connection.prepare(`${SETTLEMENTS} AND id = ?`).get(chapterId) as SettlementRow | undefined
  if (!chapter) throw new Error(`章节不存在或已删除：${chapterId}`)
  if (chapter.project_id !== projectId) throw new Error('章节不属于当前作品。')
  // A chapter without a stored hash is marked with NO_TEXT, so the mark is never null after
  // settling.
  const syncedContentHash = chapter.text_hash ?? NO_TEXT
  const syncedAt = env.now()
  // The mark and its outbox record are written in one transaction, so that neither stays without
  // the other.
  return runInTransaction(connection, () => {
    connection
      .prepare(
        `UPDATE chapters SET continuity_content_hash = ?, continuity_synced = 1, continuity_synced_at = ?
         WHERE id = ?`,
      )
      .run(syncedContentHash, syncedAt, chapterId)
    recordEntityUpdate(connection, 'chapters', chapterId, env)
    return { success: true, chapterId, syncedContentHash, syncedAt }
  })
}

/** Takes the mark back, because what the ledger holds of these chapters has changed. */
export function invalidateChapterStorySync(
  connection: Connection,
  projectId: string,
  chapterIds: readonly string[],
  env: Env = systemEnv,
): void {
  // Insisting on the caller's transaction lets the cleared mark commit or roll back together with
  // the ledger change that called for it.
  if (!connection.inTransaction) throw new Error('Chapter settlement invalidation requires a transaction.')
  const clear = connection.prepare(
    `UPDATE chapters SET continuity_content_hash = NULL, continuity_synced_at = NULL, continuity_synced = 0
     WHERE id = ? AND project_id = ? AND deleted_at IS NULL AND continuity_content_hash IS NOT NULL`,
  )
  // The Set drops repeated ids. Chapters that hold no mark, are deleted or belong to another novel
  // change no row, so nothing is recorded for them.
  for (const id of new Set(chapterIds)) {
    if (clear.run(id, projectId).changes > 0) recordEntityUpdate(connection, 'chapters', id, env)
  }
}

interface UnsyncedChapter {
  chapterId: string
  orderIndex: number
  title: string
  syncState: ContinuitySyncState
}

/** Which of the chapters shortly before a place have text that the ledger does not know. */
export function listRecentUnsyncedChaptersBefore(
  connection: Connection,
  givenProjectId: string,
  before: ChapterPlace,
  lookback = 5,
): UnsyncedChapter[] {
  const projectId = givenProjectId.trim()
  // The lookback limits the chapters read, not those found. For a place just before chapter 12 the
  // default reads 11 down to 7, and if only 8 and 10 qualify, the answer is 8, 10.
  const rows = connection
    .prepare(
      `${SETTLEMENTS} AND project_id = @projectId AND ${isBefore('chapters')}
       ORDER BY ${latestFirst('chapters')} LIMIT @lookback`,
    )
    .all({ projectId, ...beforePlace(before), lookback }) as SettlementRow[]
  // A chapter never settled counts only when it has text, since an empty one has no facts to write
  // down. The reverse at the end turns latest first back into book order.
  return rows
    .map((row) => ({ row, syncState: continuitySyncState(row) }))
    .filter(
      ({ row, syncState }) =>
        syncState === 'drifted' ||
        (syncState === 'never_synced' && row.text_hash !== null && row.text_hash !== NO_TEXT),
    )
    .map(({ row, syncState }) => ({
      chapterId: row.id,
      orderIndex: row.order_index,
      title: row.title,
      syncState,
    }))
    .reverse()
}

export interface DanglingLedger {
  chapterId: string
  orderIndex: number
  title: string
  /** Whether the text has changed or is gone. */
  reason: 'drifted' | 'emptied'
  recordCount: number
  stateSamples: { facet: string; value: string | null }[]
}

/** What the ledger still says about a chapter whose text no longer says so; null when nothing dangles. */
export function readDanglingLedgerForChapter(
  connection: Connection,
  projectId: string,
  chapterId: string,
): DanglingLedger | null {
  const chapter = connection
    .prepare(`${SETTLEMENTS} AND id = ? AND project_id = ?`)
    .get(chapterId.trim(), projectId.trim()) as SettlementRow | undefined
  // Any state but drifted answers null, also for a chapter that was never settled, whatever the
  // ledger holds of it.
  if (!chapter || continuitySyncState(chapter) !== 'drifted') return null
  const scope = { projectId: chapter.project_id, chapterId: chapter.id }
  // Table names cannot be bound as parameters, so they come from a constant list and only the ids
  // are bound.
  const recordCount = CHAPTER_LEDGER_TABLES.reduce((total, table) => {
    const count = connection
      .prepare(
        `SELECT count(*) FROM ${table}
         WHERE project_id = @projectId AND source_chapter_id = @chapterId AND deleted_at IS NULL`,
      )
      .pluck()
    return total + (count.get(scope) as number)
  }, 0)
  if (recordCount === 0) return null
  // The samples are the newest five 'set' entries at most, while recordCount sums all live records
  // of the ledger tables, so there can be fewer samples than records, or none.
  return {
    chapterId: chapter.id,
    orderIndex: chapter.order_index,
    title: chapter.title,
    reason: chapter.text_hash === NO_TEXT ? 'emptied' : 'drifted',
    recordCount,
    stateSamples: connection
      .prepare(
        `SELECT facet, value FROM visible_asset_state_deltas
         WHERE project_id = @projectId AND source_chapter_id = @chapterId AND action = 'set'
           AND deleted_at IS NULL
         ORDER BY created_at DESC, id DESC LIMIT ${MAX_DANGLING_STATE_SAMPLES}`,
      )
      .all(scope) as DanglingLedger['stateSamples'],
  }
}
