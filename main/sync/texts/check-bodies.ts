import { forgetCloudTexts } from '../../novel/index.ts'
import { isCheckDue, noteCheck } from '../runs/daily-check.ts'
import { SyncRunError } from '../runs/failures.ts'
import { BODY_CHECK_CHAPTERS } from './limits.ts'
import type { TextSync } from './parts.ts'
import { type CheckedChapter, listChaptersToCheck, notePullPending } from './targets.ts'

/** Whether the cloud is to be asked which texts it has lost. It may go on saying so of one that it has again. */
export const isLossCheckDue = (sync: TextSync): boolean => isCheckDue(sync, 'yjs')

/** Asks the cloud what it has of every chapter. Only so a chapter that nobody opens hears of words from elsewhere. */
export async function checkAllBodies(sync: TextSync): Promise<void> {
  const believesLoss = isLossCheckDue(sync)
  let chapters: CheckedChapter[] = []
  do {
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
  { db, session, fence }: TextSync,
  chapters: readonly CheckedChapter[],
  believesLoss = false,
): Promise<void> {
  const { bodies, isDisposing } = await fence.call(() => session.texts.inspect(chapters.map(({ id }) => id)))
  if (isDisposing) throw new SyncRunError('fence')
  const found = new Map(bodies.map((body) => [body.chapterId, body]))
  const differing = chapters.flatMap(({ id, cursor }) => {
    const body = found.get(id)
    // That a chapter was deleted its row will tell.
    if (body?.isDeleted) return []
    const last = BigInt(body?.lastCursor ?? 0)
    const isLost = last < BigInt(cursor) || (believesLoss && cursor !== '0' && !body?.exists)
    return isLost || last > BigInt(cursor) ? [{ id, isLost }] : []
  })
  if (differing.length === 0) return
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    for (const { id, isLost } of differing) {
      if (isLost) forgetCloudTexts(connection, id)
      else notePullPending(connection, id)
    }
  }, 'streamed')
}
