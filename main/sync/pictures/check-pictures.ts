import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { type Connection, statement } from '../../runtime/index.ts'
import { imageTypeOf, type MediaObjectKey, parseR2PointerKey } from '../../shell/index.ts'
import { enqueueMediaUpload } from '../outbox/index.ts'
import type { PictureSync } from './cycle.ts'
import { INSPECTED_PICTURES, PICTURE_CHECK_MS } from './limits.ts'

/** Once a day: a picture that the cloud has lost and that is still here goes there again. */
export async function checkPictures(sync: PictureSync): Promise<void> {
  const { db, session, env } = sync
  const checkedAt = db.read((connection) => readCheckedAt(connection, session.userId))
  // A clock that was wrong for a while must not put this off for as long.
  if (Math.abs(env.now() - checkedAt) < PICTURE_CHECK_MS) return
  const keys = db.read((connection) => listShownKeys(connection, session.userId))
  for (let from = 0; from < keys.length; from += INSPECTED_PICTURES) {
    const states = await session.pictures.inspect(keys.slice(from, from + INSPECTED_PICTURES))
    for (const [key, state] of states) if (state === 'missing') await sendAgain(sync, key)
  }
  await db.writeTransaction((connection) => {
    session.assertCurrent()
    statement(
      connection,
      `INSERT INTO sync_replica_scan_state (owner_user_id, channel, last_completed_at) VALUES (?, 'media', ?)
       ON CONFLICT (owner_user_id, channel) DO UPDATE SET last_completed_at = excluded.last_completed_at`,
    ).run(session.userId, env.now())
  })
}

const readCheckedAt = (connection: Connection, owner: string): number =>
  (statement(
    connection,
    "SELECT last_completed_at FROM sync_replica_scan_state WHERE owner_user_id = ? AND channel = 'media'",
  )
    .pluck()
    .get(owner) as number | undefined) ?? 0

/** The account's pictures that a novel or an asset shows. */
function listShownKeys(connection: Connection, userId: string): string[] {
  const urls = connection
    .prepare(
      `SELECT cover_url FROM projects WHERE permanently_deleted = 0 AND cover_url <> ''
       UNION SELECT cover_image FROM assets WHERE deleted_at IS NULL AND cover_image <> ''`,
    )
    .pluck()
    .all() as string[]
  const keys = urls.flatMap((url) => parseR2PointerKey(url) ?? [])
  return [...new Set(keys)].filter((key) => key.startsWith(`images/${userId}/`))
}

async function sendAgain({ db, session, cachePathOf, env }: PictureSync, key: string): Promise<void> {
  const cachePath = cachePathOf(key)
  const file = await stat(cachePath).catch(() => undefined)
  // Another computer may still have it.
  if (!file) return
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
