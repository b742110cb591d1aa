/*
 * Runs one exchange of an account's pictures with the cloud: it looks for lost ones, revives
 * uploads that lacked room, then works off the upload queue and the deletion queue. Both queues
 * pass through goThrough, which notes a failure with its item and returns it instead of throwing,
 * so that one bad picture stops neither its neighbours nor the other queue. The network is used
 * between transactions, and the writes that follow check first that the session is still current.
 * The whole exchange is tracked as a run of the account's media channel.
 */
import { readFile } from 'node:fs/promises'
import { objectUrl } from '../../../shared/media/index.ts'
import type { SyncFailureKind } from '../../../shared/sync/chapter-sync-status.ts'
import { countPointerReferences, withMediaObjectOperation } from '../../novel/index.ts'
import { type Connection, type Env, type LocalDatabase, systemEnv } from '../../runtime/index.ts'
import {
  beginMediaDeletion,
  completeMediaDeletion,
  failMediaUpload,
  finishMediaUpload,
  getOrCreateDeviceId,
  getSyncCursor,
  hasUnfinishedMediaDeletion,
  listPendingMediaUploads,
  listDueMediaDeletions,
  listUploadsWithoutRoom,
  type MediaDeletion,
  METADATA_CURSOR_SCOPE,
  recordCloudDeletionFailure,
  retryUploadsWithoutRoom,
  type WaitingUpload,
} from '../outbox/index.ts'
import { owesPull } from '../rows/pull.ts'
import { classifySyncFailure, isLineBroken } from '../runs/failures.ts'
import { runTrackedSync, type SyncScope } from '../runs/run-state.ts'
import type { CloudSyncSession } from '../session/session.ts'
import { checkPictures } from './check-pictures.ts'
import { DELETIONS, UPLOADS } from './limits.ts'

export interface PictureSync {
  db: LocalDatabase
  session: CloudSyncSession
  /** Where this computer keeps its copy of a picture: the place that was noted may be of another folder. */
  cachePathOf: (key: string) => string
  env: Env
}

export const accountPictures = (ownerUserId: string): SyncScope => ({
  ownerUserId,
  channel: 'media',
  scopeId: 'account',
})

/** Brings pictures to the cloud, also those that it has lost, and takes away what nothing shows any more. */
export async function runPictureCycle(
  session: CloudSyncSession,
  { env = systemEnv, ...parts }: Omit<PictureSync, 'session' | 'env'> & { env?: Env },
): Promise<void> {
  const sync: PictureSync = { ...parts, session, env }
  const exchange = async () => {
    await checkPictures(sync)
    await tryWhereThereIsRoom(sync)
    // Uploads are finished before deletions begin, and deletions run even if an upload has failed.
    // When both fail, the error of the uploads is thrown. A broken line throws out of
    // uploadPictures at once and skips the deletions.
    const failures = [await uploadPictures(sync), await deletePictures(sync)]
    const failure = failures.find((one) => one !== undefined)
    if (failure !== undefined) throw failure
  }
  const isCurrent = () => session.isCurrent()
  await runTrackedSync(sync.db, accountPictures(session.userId), isCurrent, exchange, countWaiting, env)
}

/**
 * Uploads that were given up count as waiting, too; deletions do not.
 */
const countWaiting = (connection: Connection) =>
  connection.prepare("SELECT count(*) FROM media_upload_queue WHERE status <> 'done'").pluck().get() as number

/** What was given up for want of room goes on by itself once there is some. */
async function tryWhereThereIsRoom({ db, session, env }: PictureSync): Promise<void> {
  const [smallest] = db.read((connection) => listUploadsWithoutRoom(connection))
  // With nothing waiting for room the cloud is not asked for its usage.
  if (smallest === undefined) return
  const { storageUsedBytes, storageLimitBytes } = await session.rows.usage()
  // With 900 of 1000 bytes used a picture of 100 still fits, while one of 101 leaves the queue as
  // it is.
  if (storageUsedBytes + smallest > storageLimitBytes) return
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    retryUploadsWithoutRoom(connection, env)
  })
}

/** Whom the cloud refuses one picture may still have the others. */
const isOutOfReach = (error: unknown): boolean =>
  isLineBroken(error) && classifySyncFailure(error) !== 'permission'

/** One that cannot go does not keep the others back, and answers why. A line that is broken counts against none. */
async function goThrough<Item extends { storageKey: string }>(
  { db, session }: PictureSync,
  items: readonly Item[],
  work: (item: Item) => Promise<void>,
  noteFailure: (connection: Connection, item: Item, failure: SyncFailureKind) => void,
): Promise<unknown> {
  let failure: unknown
  for (const item of items) {
    try {
      await withMediaObjectOperation(db, item.storageKey, () => work(item))
    } catch (error) {
      // Thrown before noteFailure, so the item keeps its number of attempts and those after it are
      // not tried.
      if (!session.isCurrent() || isOutOfReach(error)) throw error
      // A later failure replaces an earlier one: if the first and the third item fail, the caller
      // gets the error of the third.
      failure = error
      // The session may end while this waits for its turn to write, so it is asked once more
      // inside, and nothing is noted for an account that has gone.
      await db.writeTransaction((connection) => {
        if (session.isCurrent()) noteFailure(connection, item, classifySyncFailure(error))
      })
    }
  }
  return failure
}

function uploadPictures(sync: PictureSync): Promise<unknown> {
  const uploads = sync.db.read((connection) => listPendingMediaUploads(connection, UPLOADS))
  const upload = (waiting: WaitingUpload) => uploadPicture(sync, waiting)
  return goThrough(sync, uploads, upload, (connection, { storageKey }, failure) =>
    failMediaUpload(connection, storageKey, failure, sync.env),
  )
}

async function uploadPicture({ db, session, cachePathOf, env }: PictureSync, upload: WaitingUpload) {
  const { storageKey } = upload
  // Another picture may have been chosen since.
  const isWanted = db.read((connection) =>
    listPendingMediaUploads(connection, -1).some((waiting) => waiting.storageKey === storageKey),
  )
  if (!isWanted) return
  // The cloud is asked only if a deletion was left unfinished here. While it still deletes, this
  // returns without an error: the upload stays in the queue, no attempt is counted, and a later
  // cycle tries again.
  const wasDeleted = db.read((connection) => hasUnfinishedMediaDeletion(connection, storageKey))
  if (wasDeleted && (await isBeingDeleted(session, storageKey))) return
  await session.pictures.upload(await readFile(cachePathOf(storageKey)), upload)
  // The picture is in the cloud now, so a deletion left over for the same key is closed in the
  // transaction that finishes the upload. Neither is stored without the other.
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    completeMediaDeletion(connection, storageKey)
    finishMediaUpload(connection, storageKey, env)
  })
}

/** What comes there now would go with it. */
const isBeingDeleted = async ({ pictures }: CloudSyncSession, key: string): Promise<boolean> =>
  (await pictures.inspect([key])).get(key) === 'deleting'

/** Whether the other computers know what is shown here, and this one what they show. */
const areRowsInLine = (connection: Connection): boolean =>
  getSyncCursor(connection, METADATA_CURSOR_SCOPE) !== null &&
  !owesPull(connection) &&
  connection
    .prepare("SELECT 1 FROM sync_operations WHERE entity_table IN ('projects', 'assets') LIMIT 1")
    .get() === undefined

async function deletePictures(sync: PictureSync): Promise<unknown> {
  const { db, session, env } = sync
  // Until then another computer may still show the picture. The deletions stay queued, and
  // undefined tells the cycle that nothing has failed.
  if (!db.read(areRowsInLine)) return undefined
  const due = { owner: session.userId, now: env.now(), limit: DELETIONS }
  const deletions = db.read((connection) => listDueMediaDeletions(connection, due))
  if (deletions.length === 0) return undefined
  // Needs a write, as the id may have to be created first.
  const deviceId = await db.writeTransaction((connection) => getOrCreateDeviceId(connection, env))
  const remove = ({ storageKey }: MediaDeletion) => deletePicture(sync, storageKey, deviceId)
  return goThrough(sync, deletions, remove, (connection, deletion, failure) =>
    recordCloudDeletionFailure(connection, deletion, failure, env.now()),
  )
}

async function deletePicture({ db, session }: PictureSync, key: string, deviceId: string): Promise<void> {
  // Counting the references and beginning the deletion share one transaction, so no cover can be
  // set between the two.
  const isShown = await db.writeTransaction((connection) => {
    session.assertCurrent()
    if (countPointerReferences(connection, objectUrl(key)) > 0) return true
    beginMediaDeletion(connection, key)
    return false
  })
  // For a picture that is shown again, the deletion is dropped without asking the cloud to remove
  // anything, unless the cloud is already at it. Otherwise the answer of remove decides.
  const isOver = isShown
    ? !(await isBeingDeleted(session, key))
    : await session.pictures.remove(deviceId, key)
  // The deletion stays in the queue, for a later cycle to ask again.
  if (!isOver) return
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    completeMediaDeletion(connection, key)
  })
}
