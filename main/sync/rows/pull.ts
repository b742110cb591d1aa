import { type Connection, type LocalDatabase, statement, warnMetadata } from '../../runtime/index.ts'
import type { CloudRow } from '../cloud/row-calls.ts'
import {
  getSyncCursor,
  METADATA_CURSOR_SCOPE,
  notePullProgress,
  RESTORE_CURSOR_SCOPE,
  upsertSyncCursor,
} from '../outbox/index.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import {
  applyPendingInboxBatch,
  countWaitingRows,
  hasFreshInboxRows,
  inOrder,
  takeInSome,
  tryWaitingRowsAgain,
} from './inbox.ts'
import { PULL_PAGE_ROWS } from './limits.ts'
import type { RowSync } from './parts.ts'
import { noteInManifest } from './reconcile.ts'
import type { Receiver } from './take-in.ts'

/**
 * Brings in what other computers have written, page by page, and answers whether that was all. A page counts as read once its
 * rows are taken in, or wait here: wherever this ends, none is lost. Those that come twice change nothing.
 */
export async function pullRows(sync: RowSync, budget: SyncWorkBudget): Promise<boolean> {
  const { db, session, fence, deviceId, env } = sync
  let isOwed = true
  let pulled = 0
  while (isOwed && budget.canStart()) {
    const cursor = await openFeed(sync)
    const page = await fence.call((carried) => session.rows.pull(deviceId, cursor, PULL_PAGE_ROWS, carried))
    pulled += page.rows.length
    await takeInPage(sync, page.rows, budget)
    await db.writeTransaction((connection) => {
      session.assertCurrent()
      // Somebody has let the feed begin anew, perhaps one of these rows.
      if (getSyncCursor(connection, scopeOf(sync)) === null) return
      noteInManifest(connection, session.userId, page.rows)
      upsertSyncCursor(connection, scopeOf(sync), page.cursor, env)
      if (!page.hasMore && (page.rows.length > 0 || needsMore(connection))) tryWaitingRowsAgain(connection)
      notePullProgress(connection, page.hasMore)
    }, 'streamed')
    await applyInbox(sync, budget)
    isOwed = db.read(needsMore)
  }
  if (pulled > 0) warnOfWaitingRows(db)
  return !isOwed && !db.read(hasFreshInboxRows)
}

function warnOfWaitingRows(db: LocalDatabase): void {
  const { pending, dead } = db.read(countWaitingRows)
  if (pending + dead > 0)
    warnMetadata('[sync] Some pulled rows are not taken in', { numbers: { pending, dead } })
}

/** How far the feed has been read. Its beginning is written down, too, so that it shows when somebody wants it read anew. */
async function openFeed(sync: RowSync): Promise<string> {
  const { db, session, env } = sync
  const known = db.read((connection) => getSyncCursor(connection, scopeOf(sync)))
  if (known !== null) return known
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    upsertSyncCursor(connection, scopeOf(sync), '', env)
    notePullProgress(connection, true)
  }, 'streamed')
  return ''
}

const scopeOf = ({ takesNothingAway }: RowSync) =>
  takesNothingAway ? RESTORE_CURSOR_SCOPE : METADATA_CURSOR_SCOPE

export const receiverOf = ({ session, fence, deviceId, takesNothingAway, env }: RowSync): Receiver => ({
  owner: session.userId,
  deviceId,
  generation: fence.carry().syncGeneration,
  takesNothingAway,
  env,
})

async function takeInPage(sync: RowSync, page: readonly CloudRow[], budget: SyncWorkBudget): Promise<void> {
  const { db, session, news } = sync
  const receiver = receiverOf(sync)
  for (let rows = inOrder(page); rows.length > 0;) {
    const before = rows
    await budget.yield()
    rows = await db.writeTransaction((connection) => {
      session.assertCurrent()
      return takeInSome(connection, before, receiver, news)
    }, 'streamed')
    budget.account(before.length - rows.length)
  }
}

async function applyInbox(sync: RowSync, budget: SyncWorkBudget): Promise<void> {
  const { db, session, news } = sync
  const receiver = receiverOf(sync)
  let applied = 0
  do {
    await budget.yield()
    applied = await db.writeTransaction((connection) => {
      session.assertCurrent()
      return applyPendingInboxBatch(connection, receiver, news, budget)
    }, 'streamed')
  } while ((applied > 0 || db.read(hasFreshInboxRows)) && budget.canStart())
}

const needsMore = (connection: Connection): boolean =>
  statement(connection, 'SELECT needs_more FROM sync_pull_progress WHERE cursor_scope = ?')
    .pluck()
    .get(METADATA_CURSOR_SCOPE) === 1

/** Whether the last pull left rows in the cloud, or here untried. */
export const owesPull = (connection: Connection): boolean =>
  needsMore(connection) || hasFreshInboxRows(connection)
