import { forgetCloudTexts } from '../../novel/index.ts'
import { giveWay } from '../../runtime/index.ts'
import { readAccountSyncState } from '../cloud/dataset.ts'
import { hasMetadataReconciliation } from '../rows/reconcile.ts'
import { isCheckDue, noteCheck } from '../runs/daily-check.ts'
import { SyncRunError } from '../runs/failures.ts'
import { forgetSyncRun } from '../runs/run-state.ts'
import { BODY_CHECK_CHAPTERS } from './limits.ts'
import type { TextSync } from './parts.ts'
import { type CheckedChapter, listChaptersToCheck, notePullPending } from './targets.ts'

/** Whether the cloud is to be asked which texts it has lost. It may go on saying so of one that it has again. */
export const isLossCheckDue = (sync: TextSync): boolean =>
  isCheckDue(sync, 'yjs') && !isCleanUpUnsettled(sync)

/**
 * Whether the cloud has cleaned up and it is still to be seen which chapters were deleted elsewhere: their texts are not lost,
 * and must not go there again.
 */
export const isCleanUpUnsettled = ({ db, session, fence }: TextSync): boolean =>
  db.read(
    (connection) =>
      hasMetadataReconciliation(connection, session.userId) ||
      readAccountSyncState(connection, session.userId, 'metadata').gcEpoch !== fence.carry().gcEpoch,
  )

/** Asks the cloud what it has of every chapter. Only so a chapter that nobody opens hears of words from elsewhere. */
export async function checkAllBodies(sync: TextSync): Promise<void> {
  const believesLoss = isLossCheckDue(sync)
  let chapters: CheckedChapter[] = []
  do {
    await giveWay()
    const after = chapters.at(-1)?.id ?? ''
    chapters = sync.db.read((connection) => listChaptersToCheck(connection, after, BODY_CHECK_CHAPTERS))
    await checkBodies(sync, chapters, believesLoss)
  } while (chapters.length === BODY_CHECK_CHAPTERS)
  if (believesLoss) await noteCheck(sync, 'yjs')
}

/**
 * Notes which of these chapters have more in the cloud than was read, and which have to go there again: their streams end
 * before what was read of them, or the cloud says that it has lost a part.
 */
export async function checkBodies(
  sync: TextSync,
  chapters: readonly CheckedChapter[],
  believesLoss = false,
): Promise<void> {
  const { db, session, fence } = sync
  const { bodies, isDisposing } = await fence.call(() => session.texts.inspect(chapters.map(({ id }) => id)))
  if (isDisposing) throw new SyncRunError('fence')
  const found = new Map(bodies.map((body) => [body.chapterId, body]))
  const mayBeLost = !isCleanUpUnsettled(sync)
  const differing = chapters.flatMap(({ id, cursor }) => {
    const body = found.get(id)
    // That a chapter was deleted its row will tell. One that is not named may be there all the same.
    if (!body || body.isDeleted) return []
    const last = BigInt(body.lastCursor)
    const isLost = mayBeLost && (last < BigInt(cursor) || (believesLoss && cursor !== '0' && !body.exists))
    return isLost || last > BigInt(cursor) ? [{ id, isLost }] : []
  })
  if (differing.length === 0) return
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    for (const { id, isLost } of differing) {
      if (!isLost) {
        notePullPending(connection, id)
        continue
      }
      forgetCloudTexts(connection, id)
      // What had failed with the lost text says nothing about the next attempt.
      forgetSyncRun(connection, { ownerUserId: session.userId, channel: 'yjs', scopeId: id })
    }
  }, 'streamed')
}
