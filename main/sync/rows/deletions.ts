import { purgeProject } from '../../novel/index.ts'
import { warnErrorMetadata } from '../../runtime/index.ts'
import { isDatasetChange } from '../cloud/dataset.ts'
import {
  type CloudDeletion,
  forgetCloudDeletion,
  listDueCloudDeletions,
  readFeedAnew,
  recordCloudDeletionFailure,
  recordCloudDeletionReceipt,
} from '../outbox/index.ts'
import type { SyncWorkBudget } from '../runs/budget.ts'
import { classifySyncFailure, isLineBroken } from '../runs/failures.ts'
import { BODY_CHECK_CHAPTERS } from '../texts/limits.ts'
import { CLOUD_DELETIONS } from './limits.ts'
import type { RowSync } from './parts.ts'

/** Deletes in the cloud what was deleted here for good. Asked again, it is the same command, so a lost answer does no harm. */
export async function deleteInCloud(sync: RowSync, budget: SyncWorkBudget): Promise<void> {
  const { db, session, env } = sync
  const due = db.read((connection) =>
    listDueCloudDeletions(connection, { owner: session.userId, now: env.now(), limit: CLOUD_DELETIONS }),
  )
  for (const deletion of due) {
    if (!budget.canStart()) return
    budget.account()
    await deleteOne(sync, deletion)
  }
}

/** Up to where the one who deleted has seen both rows and texts: words that were never read here are not meant. */
async function findSeenCursor(
  { session }: RowSync,
  { knownCursor, textCursors }: CloudDeletion,
): Promise<string> {
  let seen = BigInt(knownCursor)
  const ids = [...textCursors.keys()]
  for (let from = 0; seen > 0n && from < ids.length; from += BODY_CHECK_CHAPTERS) {
    const { bodies } = await session.texts.inspect(ids.slice(from, from + BODY_CHECK_CHAPTERS))
    for (const { chapterId, lastCursor } of bodies) {
      const read = BigInt(textCursors.get(chapterId) ?? '0')
      if (BigInt(lastCursor) > read && read < seen) seen = read
    }
  }
  return String(seen)
}

async function deleteOne(sync: RowSync, deletion: CloudDeletion): Promise<void> {
  const { db, session, fence, deviceId, env } = sync
  try {
    const knownCursor = await findSeenCursor(sync, deletion)
    const { receipt } = await fence.call((carried) =>
      session.rows.delete(deviceId, { ...deletion, knownCursor }, carried),
    )
    await db.writeTransaction((connection) => {
      session.assertCurrent()
      if (receipt.isKept) forgetCloudDeletion(connection, deletion.kind, deletion.targetId)
      else recordCloudDeletionReceipt(connection, deletion.id, receipt, env.now())
      // It lives on elsewhere, or has left something to another novel, and all of that was passed over here.
      if (receipt.stage === 'complete' && deletion.kind === 'project')
        readFeedAnew(connection, { lacksNothing: !receipt.isKept })
    })
  } catch (error) {
    if (isDatasetChange(error) || isLineBroken(error)) throw error
    await db.writeTransaction((connection) => {
      if (session.isCurrent())
        recordCloudDeletionFailure(connection, deletion, classifySyncFailure(error), env.now())
    })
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
