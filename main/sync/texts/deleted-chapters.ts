import {
  addToChapterRecovery,
  listCopiesToHandOver,
  noteHandedOver,
  presentChapterId,
} from '../../novel/index.ts'
import { type Connection, warnErrorMetadata } from '../../runtime/index.ts'
import { isDatasetChange } from '../cloud/dataset.ts'
import type { StreamedUpdate } from '../cloud/text-calls.ts'
import { listTextsToFree, noteTextRead, type TextToFree } from '../outbox/index.ts'
import { isLineBroken } from '../runs/failures.ts'
import { BODY_CHECK_CHAPTERS, PULL_PAGE_UPDATES } from './limits.ts'
import type { TextSync } from './parts.ts'
import { hasNeverPulled, lacksText, listGivenChapters } from './targets.ts'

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
  const { db, documents, session, fence } = sync
  const carried = fence.carry()
  const stream = await readStream(sync, chapterId)
  const isRead = (update: StreamedUpdate) => BigInt(update.cursor) <= BigInt(cursor)
  const read = stream.filter(isRead)
  const unread = stream.filter((update) => !isRead(update))
  // Its author may have taken it out of the trash since.
  const home = db.read((connection) => presentChapterId(connection, chapterId))
  const isBack = db.read((connection) => listGivenChapters(connection, [home])).length > 0
  session.assertCurrent()
  if (isBack)
    await documents.addWordsOfOthers(
      home,
      unread.map(({ bytes }) => bytes),
    )
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    fence.assertAt(carried)
    if (!isBack) addToChapterRecovery(connection, home, { read, unread })
    noteTextRead(connection, { chapterId, cursor: unread.at(-1)?.cursor ?? cursor })
  })
}

/** From its start: the text as the cloud had it, which tells whose words a deletion takes along, went with the chapter. */
async function readStream(
  { session, fence, deviceId }: TextSync,
  chapterId: string,
): Promise<StreamedUpdate[]> {
  const updates: StreamedUpdate[] = []
  for (let cursor = '0'; ;) {
    const after = cursor
    const page = await fence.call((carried) =>
      session.texts.pull(deviceId, chapterId, after, PULL_PAGE_UPDATES, carried),
    )
    updates.push(...page.updates)
    cursor = page.cursor
    if (!page.hasMore) return updates
  }
}

/** What another computer has taken out of its trash gets the words that only the copy here has. */
export async function handOverCopies({ db, documents, session, env }: TextSync): Promise<void> {
  for (const copy of db.read(listCopiesToHandOver)) {
    const ids = [copy.chapterId]
    const isWhole = (connection: Connection) =>
      listGivenChapters(connection, ids).length > 0 &&
      !lacksText(connection, ids) &&
      !hasNeverPulled(connection, ids)
    if (!db.read(isWhole)) continue
    try {
      await documents.addWordsOfOthers(copy.chapterId, [new Uint8Array(copy.state)])
      await db.writeTransaction((connection) => {
        session.assertCurrent()
        noteHandedOver(connection, copy, env)
      })
    } catch (error) {
      session.assertCurrent()
      const message = '[sync] A restored chapter cannot get the words of its copy here yet'
      warnErrorMetadata(message, error, { ids: { chapterId: copy.chapterId } })
    }
  }
}
