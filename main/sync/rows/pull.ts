import { type Connection, statement } from '../../runtime/index.ts'
import { getSyncCursor, METADATA_CURSOR_SCOPE, notePullProgress, upsertSyncCursor } from '../outbox/index.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import { applyPendingInboxBatch, hasFreshInboxRows, landPage } from './inbox.ts'
import { PULL_PAGE_ROWS } from './limits.ts'
import type { RowSync } from './parts.ts'
import { noteInManifest } from './reconcile.ts'
import type { Receiver } from './take-in.ts'

/**
 * Brings in what other computers have written, page by page, and answers whether that was all. A page is kept together with
 * its cursor, so none is lost and none comes twice, wherever this ends.
 */
export async function pullRows(sync: RowSync, budget: SyncWorkBudget): Promise<boolean> {
  const { db, session, fence, deviceId, env } = sync
  let isOwed = true
  while (isOwed && budget.canStart()) {
    const cursor = db.read((connection) => getSyncCursor(connection, METADATA_CURSOR_SCOPE)) ?? ''
    const page = await fence.call((carried) => session.rows.pull(deviceId, cursor, PULL_PAGE_ROWS, carried))
    await db.writeTransaction((connection) => {
      session.assertCurrent()
      landPage(connection, page.rows, env)
      noteInManifest(connection, session.userId, page.rows)
      upsertSyncCursor(connection, METADATA_CURSOR_SCOPE, page.cursor, env)
      notePullProgress(connection, page.hasMore)
    }, 'streamed')
    await applyInbox(sync, budget)
    // A row may have told that the feed has to be read from its start.
    isOwed = db.read(needsMore)
  }
  return !isOwed && !db.read(hasFreshInboxRows)
}

async function applyInbox(sync: RowSync, budget: SyncWorkBudget): Promise<void> {
  const { db, session, fence, deviceId, news, takesNothingAway, env } = sync
  const { syncGeneration: generation } = fence.carry()
  const receiver: Receiver = { owner: session.userId, deviceId, generation, takesNothingAway, env }
  let applied = 0
  do {
    applied = await db.writeTransaction((connection) => {
      session.assertCurrent()
      return applyPendingInboxBatch(connection, receiver, news, budget)
    }, 'streamed')
    await budget.yield()
  } while ((applied > 0 || db.read(hasFreshInboxRows)) && budget.canStart())
}

const needsMore = (connection: Connection): boolean =>
  statement(connection, 'SELECT needs_more FROM sync_pull_progress WHERE cursor_scope = ?')
    .pluck()
    .get(METADATA_CURSOR_SCOPE) === 1

/** Whether the last pull left rows in the cloud, or here untried. */
export const owesPull = (connection: Connection): boolean =>
  needsMore(connection) || hasFreshInboxRows(connection)
