/*
 * Learns which of the pictures that novels and assets show are missing from the cloud, and queues
 * them to be uploaded from this computer's copies. No bytes are sent here: the keys are read from
 * the database, the cloud is asked about them in batches, and what it misses is written to the
 * upload queue. The picture cycle runs this before its uploads, so that a queued picture can go in
 * the same run.
 */
import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import type { Connection } from '../../runtime/index.ts'
import { imageTypeOf, type MediaObjectKey, parseR2PointerKey } from '../../shell/index.ts'
import { enqueueMediaUpload } from '../outbox/index.ts'
import { isCheckDue, noteCheck } from '../runs/daily-check.ts'
import type { PictureSync } from './cycle.ts'
import { INSPECTED_PICTURES } from './limits.ts'

/** Once a day: a picture that the cloud has lost and that is still here goes there again. */
export async function checkPictures(sync: PictureSync): Promise<void> {
  const { db, session } = sync
  if (!isCheckDue(sync, 'media')) return
  const keys = db.read((connection) => listShownKeys(connection, session.userId))
  for (let from = 0; from < keys.length; from += INSPECTED_PICTURES) {
    const states = await session.pictures.inspect(keys.slice(from, from + INSPECTED_PICTURES))
    for (const [key, state] of states) if (state === 'missing') await sendAgain(sync, key)
  }
  // Noted after the last batch, so that a check that throws on its way is still due and starts
  // over.
  await noteCheck(sync, 'media')
}

/** The account's pictures that a novel or an asset shows. */
function listShownKeys(connection: Connection, userId: string): string[] {
  const urls = connection
    .prepare(
      `SELECT cover_url FROM projects WHERE permanently_deleted = 0 AND cover_url <> ''
       UNION SELECT cover_image FROM assets WHERE deleted_at IS NULL AND cover_image <> ''`,
    )
    .pluck()
    .all() as string[]
  // A value that parses to no key adds nothing, since flatMap flattens the empty array.
  const keys = urls.flatMap((url) => parseR2PointerKey(url) ?? [])
  return [...new Set(keys)].filter((key) => key.startsWith(`images/${userId}/`))
}

async function sendAgain({ db, session, cachePathOf, env }: PictureSync, key: string): Promise<void> {
  const cachePath = cachePathOf(key)
  const file = await stat(cachePath).catch(() => undefined)
  // Another computer may still have it.
  if (!file) return
  // The extension keeps its dot: images/u/abc.png gives .png, hence ext png and contentHash abc.
  const extension = extname(key)
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    enqueueMediaUpload(
      connection,
      {
        storageKey: key as MediaObjectKey,
        cachePath,
        ext: extension.slice(1),
        contentHash: key.slice(key.lastIndexOf('/') + 1, -extension.length),
        sizeBytes: file.size,
        contentType: imageTypeOf(extension) ?? 'image/png',
      },
      env,
    )
  })
}
