import { mediaUrl, objectUrl, R2_HOST } from '../../../shared/media/index.ts'
import type { Connection, LocalDatabase } from '../../runtime/index.ts'
import { parseR2PointerKey, removeOwnedMedia } from '../../shell/index.ts'
import { enqueueMediaObjectDeletion, forgetMediaUpload } from '../../sync/outbox/index.ts'
import { withMediaObjectOperation } from './object-operations.ts'

/**
 * How many novels and assets show the picture at this address. A novel in the recycle bin counts: it may come
 * back, and with it the assets that were deleted in the same moment. Leaves out the novel named last and the
 * assets that belong to it, for when it is about to go.
 */
export function countPointerReferences(
  connection: Connection,
  pointerUrl: string,
  excludeOwnedProjectId: string | null = null,
): number {
  const key = parseR2PointerKey(pointerUrl)
  // Other devices may have written the key with its slashes as they are.
  const spellings = key === null ? [pointerUrl] : [objectUrl(key), mediaUrl(R2_HOST, key)]
  return connection
    .prepare(
      `SELECT
         (SELECT count(*) FROM projects
          WHERE permanently_deleted = 0 AND id IS NOT @excluded
            AND cover_url IN (SELECT value FROM json_each(@spellings)))
         + (SELECT count(*) FROM assets
            WHERE (@excluded IS NULL OR project_id IS NOT @excluded)
              AND cover_image IN (SELECT value FROM json_each(@spellings))
              AND (deleted_at IS NULL OR deleted_at IN (
                SELECT deleted_at FROM projects WHERE permanently_deleted = 0 AND id IS NOT @excluded
              )))`,
    )
    .pluck()
    .get({ spellings: JSON.stringify(spellings), excluded: excludeOwnedProjectId }) as number
}

interface ReclamationPlan {
  /** Objects of the cloud store that nothing refers to any more. */
  storageKeys: string[]
  /** Addresses whose files on this device can go. */
  localPointers: string[]
}

export function planPointerReclamation(
  connection: Connection,
  pointerUrls: readonly string[],
  excludeOwnedProjectId?: string,
): ReclamationPlan {
  const localPointers = pointerUrls.filter(
    (url) => url && countPointerReferences(connection, url, excludeOwnedProjectId) === 0,
  )
  return { storageKeys: localPointers.flatMap((url) => parseR2PointerKey(url) ?? []), localPointers }
}

/** Lets go of a picture that was shown until now, here and in the cloud, unless something else shows it. */
export async function deleteMediaIfUnreferenced(database: LocalDatabase, pointerUrl: string): Promise<void> {
  const reclaim = async () => {
    const { localPointers } = await database.writeTransaction((connection) => {
      const plan = planPointerReclamation(connection, [pointerUrl])
      for (const storageKey of plan.storageKeys) {
        forgetMediaUpload(connection, storageKey)
        enqueueMediaObjectDeletion(connection, { storageKey })
      }
      return plan
    })
    for (const url of localPointers) await removeOwnedMedia(url)
  }
  const key = parseR2PointerKey(pointerUrl)
  await (key === null ? reclaim() : withMediaObjectOperation(database, key, reclaim))
}

/** Deletes the files of a picture on this device, unless something shows it by now. */
export async function reclaimLocalMediaIfUnreferenced(
  database: LocalDatabase,
  pointerUrl: string,
): Promise<void> {
  const key = parseR2PointerKey(pointerUrl)
  if (key === null) return removeOwnedMedia(pointerUrl)
  await withMediaObjectOperation(database, key, async () => {
    if (database.read((connection) => countPointerReferences(connection, pointerUrl)) > 0) return
    await removeOwnedMedia(pointerUrl)
  })
}
