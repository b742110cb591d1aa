import { isLiveChapter, purgeProject } from '../../novel/index.ts'
import { warnErrorMetadata } from '../../runtime/index.ts'
import { isDatasetChange } from '../cloud/dataset.ts'
import { storeCloudStorage } from '../health/health.ts'
import {
  type CloudDeletion,
  forgetCloudDeletion,
  listDueCloudDeletions,
  postponeCloudDeletion,
  readFeedAnew,
  recordCloudDeletionFailure,
  recordCloudDeletionReceipt,
} from '../outbox/index.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import { classifySyncFailure, isLineBroken } from '../runs/failures.ts'
import { CLOUD_DELETIONS } from './limits.ts'
import type { RowSync } from './parts.ts'

/** Deletes in the cloud what was deleted here for good. Asked again, it is the same command, so a lost answer does no harm. */
export async function deleteInCloud(sync: RowSync, budget: SyncWorkBudget): Promise<void> {
  const { db, session, env } = sync
  const due = db.read((connection) =>
    listDueCloudDeletions(connection, { owner: session.userId, now: env.now(), limit: CLOUD_DELETIONS }),
  )
  let hasFreed = false
  for (const deletion of due) {
    if (!budget.canStart()) break
    budget.account()
    if (await deleteOne(sync, deletion)) hasFreed = true
  }
  if (hasFreed) await noteRoom(sync)
}

/** Pages show how much there is, and what waits for room goes on at once. */
async function noteRoom({ db, session, env }: RowSync): Promise<void> {
  const { storageUsedBytes: usedBytes, storageLimitBytes: limitBytes } = await session.rows.usage()
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    storeCloudStorage(connection, session.userId, { usedBytes, limitBytes }, env)
  })
}

/** Answers whether the cloud has less to keep now. */
async function deleteOne(sync: RowSync, deletion: CloudDeletion): Promise<boolean> {
  const { db, session, fence, deviceId, env } = sync
  try {
    const { receipt } = await fence.call((carried) => session.rows.delete(deviceId, deletion, carried))
    await db.writeTransaction((connection) => {
      session.assertCurrent()
      if (!receipt.isKept) recordCloudDeletionReceipt(connection, deletion.id, receipt, env.now())
      else if (deletion.kind === 'project' || isLiveChapter(connection, deletion.targetId))
        forgetCloudDeletion(connection, deletion.kind, deletion.targetId)
      // Others have written in the chapter. Its copy in the trash gets their words first.
      else postponeCloudDeletion(connection, deletion.id, env.now())
      // It lives on elsewhere, or has left something to another novel, and all of that was passed over here.
      if (receipt.stage === 'complete' && deletion.kind === 'project')
        readFeedAnew(connection, { lacksNothing: !receipt.isKept })
    })
    return receipt.stage === 'complete' && !receipt.isKept
  } catch (error) {
    if (isDatasetChange(error) || isLineBroken(error)) throw error
    await db.writeTransaction((connection) => {
      if (session.isCurrent())
        recordCloudDeletionFailure(connection, deletion, classifySyncFailure(error), env.now())
    })
    return false
  }
}

/** Novels that were deleted for good elsewhere go from here. One that cannot go now is tried again with the next pull. */
export async function purgeGoneNovels({ db }: Pick<RowSync, 'db'>): Promise<void> {
  const ids = db.read((connection) =>
    connection.prepare('SELECT id FROM projects WHERE permanently_deleted = 1').pluck().all(),
  ) as string[]
  for (const projectId of ids) {
    await purgeProject(db, projectId).catch((error: unknown) =>
      warnErrorMetadata('[sync] A novel that was deleted elsewhere stays for now', error, {
        ids: { projectId },
      }),
    )
  }
}
