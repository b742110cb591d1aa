import { addToChapterRecovery, presentChapterId } from '../../novel/index.ts'
import { warnErrorMetadata } from '../../runtime/index.ts'
import { isDatasetChange } from '../cloud/dataset.ts'
import { listTextsToFree, noteTextRead, type TextToFree } from '../outbox/index.ts'
import { isLineBroken } from '../runs/failures.ts'
import { BODY_CHECK_CHAPTERS, PULL_PAGE_UPDATES } from './limits.ts'
import type { TextSync } from './parts.ts'
import { listGivenChapters } from './targets.ts'

/**
 * Whoever deletes a chapter may not have read all that others have written in it. Its copy in the trash gets those words, and
 * only then the cloud may forget them.
 */
export async function readDeletedChapters(sync: TextSync): Promise<void> {
  const { db, session, fence } = sync
  const texts = db.read((connection) => listTextsToFree(connection, session.userId, BODY_CHECK_CHAPTERS))
  if (texts.length === 0) return
  const { bodies } = await fence.call(() => session.texts.inspect(texts.map(({ chapterId }) => chapterId)))
  const cursors = new Map(bodies.map(({ chapterId, lastCursor }) => [chapterId, BigInt(lastCursor)]))
  for (const text of texts) {
    const { chapterId, cursor } = text
    if ((cursors.get(chapterId) ?? 0n) <= BigInt(cursor)) continue
    await readToItsEnd(sync, text).catch((error: unknown) => {
      session.assertCurrent()
      if (isDatasetChange(error) || isLineBroken(error)) throw error
      // The cloud keeps its text until it can be read.
      const message = '[sync] What others wrote in a deleted chapter cannot be read yet'
      warnErrorMetadata(message, error, { ids: { chapterId } })
    })
  }
}

async function readToItsEnd(sync: TextSync, { chapterId, cursor }: TextToFree): Promise<void> {
  const { db, documents, session, fence, deviceId } = sync
  const page = await fence.call((carried) =>
    session.texts.pull(deviceId, chapterId, cursor, PULL_PAGE_UPDATES, carried),
  )
  const updates = page.updates.map(({ bytes }) => bytes)
  // Its author may have taken it out of the trash since.
  const home = db.read((connection) => presentChapterId(connection, chapterId))
  const isBack = db.read((connection) => listGivenChapters(connection, [home])).length > 0
  session.assertCurrent()
  if (isBack) await documents.addWordsOfOthers(home, updates)
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    fence.assertAt(page.fence)
    if (!isBack) addToChapterRecovery(connection, home, updates)
    noteTextRead(connection, { chapterId, cursor: page.cursor })
  })
  if (page.hasMore) await readToItsEnd(sync, { chapterId, cursor: page.cursor })
}
