import type { ProjectRecord } from '../../../shared/novel/index.ts'
import {
  accountRuntime,
  type Connection,
  type LocalDatabase,
  warnErrorMetadata,
} from '../../runtime/index.ts'
import {
  discardStagedImage,
  type PreparedCover,
  prepareImportedCoverToR2,
  stagedFileSize,
} from '../../shell/index.ts'
import { enqueueMediaUpload, isSyncOn, wouldExceed } from '../../sync/outbox/index.ts'
import { getProject, updateProjectCover } from '../projects/index.ts'
import { withMediaObjectOperation } from './object-operations.ts'
import { deleteMediaIfUnreferenced } from './reclaim.ts'

interface CoverCommit {
  stagedToken: string
  /** Keeps the picture on this device alone, and answers its address. */
  localCommit: () => Promise<string>
  /** Gives the novel or asset its new address, and answers the one that it showed until now. */
  replacePointer: (connection: Connection, url: string) => string | null
}

/**
 * Makes a picked picture the cover of a novel or the picture of an asset. The old one goes last: whatever
 * fails before leaves it in place.
 */
export async function runCoverCommit(
  database: LocalDatabase,
  { stagedToken, localCommit, replacePointer }: CoverCommit,
): Promise<{ overQuota: boolean }> {
  const { cover, overQuota } = await resolveCoverCommit(database, stagedToken, localCommit)
  let previous: string | null
  try {
    previous = await persistPreparedCover(database, cover, replacePointer)
  } catch (error) {
    // What kept the cover from being written may keep its picture from being deleted.
    await deleteMediaIfUnreferenced(database, cover.url).catch((failure: unknown) =>
      warnErrorMetadata('[covers] A picture that nothing shows was left behind', failure),
    )
    throw error
  }
  await discardStagedImage(stagedToken)
  await removePreviousOwnedCover(database, previous, cover.url)
  return { overQuota }
}

/** A signed-in author's pictures go to their cloud storage. Where that has no room, they wait until there is some. */
async function resolveCoverCommit(
  database: LocalDatabase,
  stagedToken: string,
  localCommit: () => Promise<string>,
): Promise<{ cover: PreparedCover; overQuota: boolean }> {
  const { userId } = accountRuntime
  if (userId === null) return { cover: { url: await localCommit() }, overQuota: false }
  const size = await stagedFileSize(stagedToken)
  const overQuota = database.read((connection) => isSyncOn(connection) && wouldExceed(connection, size))
  return { cover: await prepareImportedCoverToR2(stagedToken, userId), overQuota }
}

/** The file first: a pointer is only ever written to a picture that can be shown. */
async function persistPreparedCover(
  database: LocalDatabase,
  { url, upload, writeCache }: PreparedCover,
  replacePointer: CoverCommit['replacePointer'],
): Promise<string | null> {
  const persist = async () => {
    await writeCache?.()
    return database.writeTransaction((connection) => {
      const previous = replacePointer(connection, url)
      if (upload) enqueueMediaUpload(connection, upload)
      return previous
    })
  }
  return upload ? withMediaObjectOperation(database, upload.storageKey, persist) : persist()
}

/** Reads and writes in one go: of two covers chosen at the same time each has to let go of the other. */
export function replaceProjectCover(
  connection: Connection,
  projectId: string,
  url: string | null,
): { project: ProjectRecord; previous: string | null } {
  const previous = getProject(connection, projectId)?.coverUrl ?? null
  return { project: updateProjectCover(connection, projectId, url), previous }
}

export async function removePreviousOwnedCover(
  database: LocalDatabase,
  previous: string | null,
  next: string | null,
): Promise<void> {
  if (previous && previous !== next) await deleteMediaIfUnreferenced(database, previous)
}
