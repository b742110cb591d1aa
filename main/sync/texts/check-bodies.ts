import { forgetCloudTexts } from '../../novel/index.ts'
import { SyncRunError } from '../runs/failures.ts'
import { BODY_CHECK_CHAPTERS } from './limits.ts'
import type { TextSync } from './parts.ts'
import { type CheckedChapter, listChaptersToCheck, notePullPending } from './targets.ts'

/** Asks the cloud what it has of every chapter. Only so a chapter that nobody opens hears of words from elsewhere. */
export async function checkAllBodies(sync: TextSync): Promise<void> {
  for (let after = ''; ;) {
    const chapters = sync.db.read((connection) => listChaptersToCheck(connection, after, BODY_CHECK_CHAPTERS))
    await checkBodies(sync, chapters)
    if (chapters.length < BODY_CHECK_CHAPTERS) return
    after = chapters.at(-1)!.id
  }
}

/** Notes which of these chapters have more in the cloud than was read. */
export async function checkBodies(
  { db, session, fence }: TextSync,
  chapters: readonly CheckedChapter[],
): Promise<void> {
  const { bodies, isDisposing } = await fence.call(() => session.texts.inspect(chapters.map(({ id }) => id)))
  if (isDisposing) throw new SyncRunError('fence')
  // That a chapter was deleted its row will tell.
  const gone = new Set(bodies.filter(({ isDeleted }) => isDeleted).map(({ chapterId }) => chapterId))
  const cursors = new Map(bodies.map((body): [string, bigint] => [body.chapterId, BigInt(body.lastCursor)]))
  const differing = chapters.filter(({ id, cursor }) => !gone.has(id) && cursors.get(id) !== BigInt(cursor))
  if (differing.length === 0) return
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    for (const { id, cursor } of differing) {
      // A stream that ends before what was read of it was lost.
      if ((cursors.get(id) ?? 0n) < BigInt(cursor)) forgetCloudTexts(connection, id)
      else notePullPending(connection, id)
    }
  }, 'streamed')
}
