import { accountRuntime, type Connection, type LocalDatabase } from '../../runtime/index.ts'
import {
  discardStagedImage,
  type PreparedCover,
  prepareImportedCoverToR2,
  stagedFileSize,
} from '../../shell/index.ts'
import { enqueueMediaUpload, wouldExceed } from '../../sync/outbox/index.ts'
import { withMediaObjectOperation } from './object-operations.ts'
import { deleteMediaIfUnreferenced } from './reclaim.ts'

export interface CoverCommit {
  stagedToken: string
  /** The address that the novel or asset shows until now. */
  previous: string | null
  /** Keeps the picture on this device alone, and answers its address. */
  localCommit: () => Promise<string>
  writePointer: (connection: Connection, url: string) => void
}

/**
 * Makes a picked picture the cover of a novel or the picture of an asset. The old one goes last: whatever
 * fails before leaves it in place.
 */
export async function runCoverCommit(
  database: LocalDatabase,
  { stagedToken, previous, localCommit, writePointer }: CoverCommit,
): Promise<{ overQuota: boolean }> {
  const { cover, overQuota } = await resolveCoverCommit(database, stagedToken, localCommit)
  try {
    await persistPreparedCover(database, cover, writePointer)
  } catch (error) {
    await deleteMediaIfUnreferenced(database, cover.url)
    throw error
  }
  await discardStagedImage(stagedToken)
  await removePreviousOwnedCover(database, previous, cover.url)
  return { overQuota }
}

/** A signed-in author's pictures go to their cloud storage, as long as it has room. */
async function resolveCoverCommit(
  database: LocalDatabase,
  stagedToken: string,
  localCommit: () => Promise<string>,
): Promise<{ cover: PreparedCover; overQuota: boolean }> {
  const { userId } = accountRuntime
  if (userId === null) return { cover: { url: await localCommit() }, overQuota: false }
  const size = await stagedFileSize(stagedToken)
  if (database.read((connection) => wouldExceed(connection, size))) {
    return { cover: { url: await localCommit() }, overQuota: true }
  }
  return { cover: await prepareImportedCoverToR2(stagedToken, userId), overQuota: false }
}

/** The file first: a pointer is only ever written to a picture that can be shown. */
async function persistPreparedCover(
  database: LocalDatabase,
  { url, upload, writeCache }: PreparedCover,
  writePointer: CoverCommit['writePointer'],
): Promise<void> {
  const persist = async () => {
    await writeCache?.()
    await database.writeTransaction((connection) => {
      writePointer(connection, url)
      if (upload) enqueueMediaUpload(connection, upload)
    })
  }
  await (upload ? withMediaObjectOperation(database, upload.storageKey, persist) : persist())
}

export async function removePreviousOwnedCover(
  database: LocalDatabase,
  previous: string | null,
  next: string | null,
): Promise<void> {
  if (previous && previous !== next) await deleteMediaIfUnreferenced(database, previous)
}
