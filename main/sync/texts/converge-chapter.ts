import { forgetCloudTexts, isApplicable, standsAlone, type UnsettledUpdate } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import type { StreamedUpdate } from '../cloud/text-calls.ts'
import { isCleanUpUnsettled } from './check-bodies.ts'
import { LONG_UPDATE_BYTES, PULL_PAGE_UPDATES } from './limits.ts'
import type { TextSync } from './parts.ts'

/**
 * Brings a chapter here and in the cloud in line: pulls before it pushes, and again until all that was written here has
 * come back.
 */
export async function convergeChapter(sync: TextSync, chapterId: string, projectId: string): Promise<void> {
  await pullChapter(sync, chapterId, projectId)
  const owed = await sync.inTurn(() => sync.documents.readOwedToCloud(chapterId))
  if (owed.length === 0) return
  const places = new Map<string, string>()
  for (const update of owed) places.set(update.id, await pushUpdate(sync, { chapterId, projectId, update }))
  await pullChapter(sync, chapterId, projectId)
  await noteLoss(sync, chapterId, places)
}

/**
 * What was sent has come back by now, unless the cloud has lost it since. It still knows the names of those updates and would take
 * none of them again, so the whole text goes there under a new one.
 */
async function noteLoss(
  sync: TextSync,
  chapterId: string,
  places: ReadonlyMap<string, string>,
): Promise<void> {
  const { db, session } = sync
  const missing = db.read((connection) => listUnsettledIds(connection, chapterId))
  for (const cursor of missing.flatMap((id) => places.get(id) ?? [])) {
    if (isCleanUpUnsettled(sync)) return
    // With a text that stands for all before it they would have come back, too.
    if ((await readFrom(sync, chapterId, cursor))?.cursor === cursor) continue
    return db.writeTransaction((connection) => {
      session.assertCurrent()
      forgetCloudTexts(connection, chapterId)
    }, 'streamed')
  }
}

export async function pullChapter(sync: TextSync, chapterId: string, projectId: string): Promise<void> {
  const { db, documents, session, fence, deviceId, news, inTurn } = sync
  let hasMore = true
  while (hasMore) {
    const cursor = db.read((connection) => readCursor(connection, chapterId))
    const came = await fence.call((carried) =>
      session.texts.pull(deviceId, chapterId, cursor, PULL_PAGE_UPDATES, carried),
    )
    // What the cloud has damaged is passed over, or nothing that comes after it would ever be read.
    const page = { ...came, updates: came.updates.filter(({ bytes }) => isApplicable(bytes)) }
    const mayWrite = () => {
      session.assertCurrent()
      // A chapter beside this one may have found another dataset, and this page is of the last.
      fence.assertAt(page.fence)
    }
    // One that stands for all before it takes the words of others along: the whole text goes there again.
    const isTextDamaged =
      cursor !== '0' && came.updates.some(({ bytes, isCompacted }) => isCompacted && !isApplicable(bytes))
    if (isTextDamaged || (await hasBegunAnew(sync, chapterId, { cursor, updates: page.updates }))) {
      await db.writeTransaction((connection) => {
        mayWrite()
        forgetCloudTexts(connection, chapterId)
      }, 'streamed')
      continue
    }
    hasMore = page.hasMore
    const isAnother = await inTurn(() => documents.takeInCloudPage(chapterId, page, mayWrite))
    if (isAnother) news.noteProse(projectId, chapterId)
  }
}

/**
 * Whether the cloud has lost what was read of a stream, and has the text again from somebody who may have had less of it. Then a
 * whole text comes, and what was read last is no longer there, nor anything that stands for it.
 */
async function hasBegunAnew(
  sync: TextSync,
  chapterId: string,
  { cursor, updates }: { cursor: string; updates: readonly StreamedUpdate[] },
): Promise<boolean> {
  if (cursor === '0' || updates[0]?.isCompacted || !updates.some(({ bytes }) => standsAlone(bytes)))
    return false
  const found = await readFrom(sync, chapterId, cursor)
  return found?.cursor !== cursor && !found?.isCompacted
}

/** What the cloud has at a cursor, or next behind it. */
async function readFrom(
  { session, fence, deviceId }: TextSync,
  chapterId: string,
  cursor: string,
): Promise<StreamedUpdate | undefined> {
  const { updates } = await fence.call((carried) =>
    session.texts.pull(deviceId, chapterId, String(BigInt(cursor) - 1n), 1, carried),
  )
  return updates[0]
}

function readCursor(connection: Connection, chapterId: string): string {
  const find = 'SELECT server_cursor FROM chapter_yjs_sync_state WHERE chapter_id = ?'
  return (statement(connection, find).pluck().get(chapterId) as string | undefined) ?? '0'
}

const listUnsettledIds = (connection: Connection, chapterId: string) =>
  statement(connection, 'SELECT id FROM chapter_unsettled_updates WHERE chapter_id = ?')
    .pluck()
    .all(chapterId) as string[]

/** Answers where it stands in the stream. */
async function pushUpdate(
  { session, fence, deviceId }: TextSync,
  { chapterId, projectId, update }: { chapterId: string; projectId: string; update: UnsettledUpdate },
): Promise<string> {
  const { id: key, bytes, createdAt } = update
  const sent = { deviceId, chapterId, projectId, key, createdAt, bytes }
  const { cursor } = await fence.call((carried) =>
    bytes.length > LONG_UPDATE_BYTES
      ? session.texts.pushSnapshot(sent, '0', carried)
      : session.texts.push(sent, carried),
  )
  return cursor
}
