import { mendChapterOrder, noteRestoredElsewhere, novelPorts } from '../../novel/index.ts'
import { type Connection, type Env, type LocalDatabase, systemEnv } from '../../runtime/index.ts'
import { joinSkillReferences, seedUserSkillContentPage } from '../../skills/index.ts'
import { AccountFenceCoordinator, againForAnotherDataset } from '../cloud/dataset.ts'
import {
  callOffProjectDeletions,
  hasDueCloudDeletions,
  hasDueMetadataOperations,
  owesPlaces,
  readFeedAnew,
} from '../outbox/index.ts'
import { beginRun } from '../runs/begin-run.ts'
import { createSyncWorkBudget, type SyncWorkBudget } from '../runs/budget.ts'
import { SyncRunError } from '../runs/failures.ts'
import { runTrackedSync, type SyncScope } from '../runs/run-state.ts'
import type { CloudSyncSession } from '../session/session.ts'
import { backfillRows, owesBackfill } from './backfill.ts'
import { checkRows } from './check-rows.ts'
import { countUnresolvedConflicts } from './conflicts.ts'
import { deleteInCloud, purgeGoneNovels } from './deletions.ts'
import { forgetCloudRows } from './forget-cloud.ts'
import { countWaitingRows } from './inbox.ts'
import { letLostReferencesGo } from './keep-unsent.ts'
import { ROW_CHECK_WORK_MS } from './limits.ts'
import { fetchNewColumns, owesNewColumns } from './new-columns.ts'
import { type PulledNews, takeBackLateFacts } from './news.ts'
import type { RowSync } from './parts.ts'
import { owesPull, pullRows } from './pull.ts'
import { flushMetadataOperations } from './push.ts'
import { beginReconciliation, hasMetadataReconciliation, reconcileMetadataHistory } from './reconcile.ts'

interface CycleParts {
  db: LocalDatabase
  news: PulledNews
  /** Called whenever all that others have written is here. */
  onPulled?: () => void
  env?: Env
}

export const accountRows = (ownerUserId: string): SyncScope => ({
  ownerUserId,
  channel: 'metadata',
  scopeId: 'account',
})

/**
 * Brings the rows here and in the cloud in line, as far as one stretch of work goes. How it went is kept. An open conflict
 * counts as a failure there, although everything else goes on.
 */
export async function runMetadataCycle(session: CloudSyncSession, parts: CycleParts): Promise<void> {
  const sync = await openRowSync(session, parts)
  const { db, news, env } = sync
  const isCurrent = () => session.isCurrent()
  try {
    await runTrackedSync(
      db,
      accountRows(session.userId),
      isCurrent,
      () => exchange(sync),
      countUnresolved,
      env,
    )
  } catch (error) {
    if (!(error instanceof SyncRunError && error.failure === 'conflict')) throw error
  } finally {
    news.tellSoon()
  }
}

export async function openRowSync(
  session: CloudSyncSession,
  { db, news, onPulled, env = systemEnv }: CycleParts,
): Promise<RowSync> {
  const identity = session
  const fence = new AccountFenceCoordinator({
    db,
    identity,
    channel: 'metadata',
    forget: forgetCloudRows,
    noteCleanUp: beginReconciliation,
    env,
  })
  const deviceId = await beginRun(db, identity.userId, env)
  return { db, session, fence, deviceId, news, onPulled, env }
}

async function exchange(sync: RowSync): Promise<void> {
  const budget = createSyncWorkBudget({}, sync.env)
  await againForAnotherDataset(async () => {
    await assertUsable(sync)
    await exchangeRows(sync, budget)
  }, budget)
  if (sync.db.read(countUnresolvedConflicts) > 0) throw new SyncRunError('conflict')
}

/**
 * Brings in all rows, however long that takes, and sends none. Nobody who wants novels back wants others taken away: what was
 * deleted elsewhere is heard of once sync is on, and so the feed is read again then.
 */
export async function restoreRows(session: CloudSyncSession, parts: CycleParts): Promise<void> {
  const sync: RowSync = { ...(await openRowSync(session, parts)), takesNothingAway: true }
  await sync.db.writeTransaction((connection) => {
    session.assertCurrent()
    callOffProjectDeletions(connection, session.userId)
    // First, as this may end anywhere.
    readFeedAnew(connection)
  })
  for (let isWhole = false; !isWhole;) {
    session.assertCurrent()
    const budget = createSyncWorkBudget({}, sync.env)
    await againForAnotherDataset(async () => {
      await assertUsable(sync)
      isWhole = await pullRows(sync, budget)
    }, budget)
  }
}

async function assertUsable({ session, fence }: RowSync): Promise<void> {
  const { isDisposing } = await fence.call(() => session.rows.probe())
  if (isDisposing) throw new SyncRunError('fence')
}

/** Brings in what others have written and deleted, and answers whether that was all. */
export async function takeInRows(sync: RowSync, budget: SyncWorkBudget): Promise<boolean> {
  if (!(await pullRows(sync, budget)) || !(await reconcileMetadataHistory(sync, budget))) return false
  await purgeGoneNovels(sync)
  await orderChapters(sync)
  // A novel that could not be taken in may have been brought back elsewhere.
  if (sync.db.read(countWaitingRows).novels === 0) sync.onPulled?.()
  return true
}

/**
 * Two computers may each have added a chapter, or a volume. A novel waits for this until both sides have the same rows, or each
 * would number them in its own way.
 */
async function orderChapters({ db, session, news, env }: RowSync): Promise<void> {
  for (const projectId of news.toOrder)
    await db.writeTransaction((connection) => {
      session.assertCurrent()
      if (owesPlaces(connection, projectId)) return
      // The program may have ended before they were heard of.
      if (takeBackLateFacts(connection, projectId, env).length > 0)
        novelPorts.rebuildStoryProjections(connection, projectId)
      noteRestoredElsewhere(connection, projectId)
      mendChapterOrder(connection, projectId, env)
      news.toOrder.delete(projectId)
    }, 'streamed')
}

/** Pulls before it pushes: what others have written meanwhile must not be written over unseen. */
async function exchangeRows(sync: RowSync, budget: SyncWorkBudget): Promise<void> {
  if (!(await fetchNewColumns(sync, budget))) return
  if (await takeInRows(sync, budget)) {
    await bringSkillsInLine(sync)
    await backfillRows(sync, budget)
    await checkRows(sync, createSyncWorkBudget({ milliseconds: ROW_CHECK_WORK_MS }, sync.env))
    // Before the rest: it makes room.
    await deleteInCloud(sync, budget)
  }
  let hasSent = false
  while (budget.canStart()) {
    await budget.yield()
    const { accepted, owesPull: mustPull } = await flushMetadataOperations(sync, budget)
    hasSent ||= accepted > 0
    if (mustPull) await pullRows(sync, budget)
    else if (accepted === 0) break
  }
  // What was not read back would seem to be another's to whoever deletes the novel next.
  if (hasSent) await pullRows(sync, budget)
}

/** Skills that are older than their copies get some, and those that two computers have changed become one. */
async function bringSkillsInLine({ db, session, env }: RowSync): Promise<void> {
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    seedUserSkillContentPage(connection, undefined, env)
    letLostReferencesGo(connection, session.userId, env)
    joinSkillReferences(connection, env)
  }, 'streamed')
}

function countUnresolved(connection: Connection): number {
  const owed = connection.prepare('SELECT count(*) FROM sync_operations').pluck().get() as number
  return owed + countUnresolvedConflicts(connection)
}

/** Whether there is more to do at once. */
export function hasMetadataSyncWork(db: LocalDatabase, { userId }: CloudSyncSession): boolean {
  return db.read(
    (connection) =>
      owesNewColumns(connection) ||
      owesPull(connection) ||
      hasMetadataReconciliation(connection, userId) ||
      owesBackfill(connection, userId) ||
      hasDueMetadataOperations(connection) ||
      hasDueCloudDeletions(connection, userId, systemEnv.now()),
  )
}
