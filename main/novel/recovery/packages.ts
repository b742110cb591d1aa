import type { ChapterRecoveryItem, VolumeRecoveryItem } from '../../../shared/novel/index.ts'
import { type Connection, type Env, noteChange, statement, systemEnv } from '../../runtime/index.ts'
import { closeGap, type Neighbours } from './neighbours.ts'
import { volumeCopyWith } from './volumes.ts'

const MAX_PAGE_LENGTH = 100
const pageOf = (offset: number, limit: number) => ({
  offset: Math.max(offset, 0),
  limit: Math.min(Math.max(limit, 1), MAX_PAGE_LENGTH),
})

/** The chapters that can still come back, what was deleted last first. */
export function listChapterRecovery(
  connection: Connection,
  offset = 0,
  limit = 50,
  env: Env = systemEnv,
): ChapterRecoveryItem[] {
  return connection
    .prepare(
      `SELECT id, project_id AS projectId, title, captured_at AS capturedAt, expires_at AS expiresAt, reason,
         (${volumeCopyWith('chapters.source_chapter_id')}) AS volumeRecoveryId
       FROM chapter_recovery_packages AS chapters
       WHERE restored_chapter_id IS NULL AND expires_at > @now
       ORDER BY captured_at DESC, id LIMIT @limit OFFSET @offset`,
    )
    .all({ ...pageOf(offset, limit), now: env.now() }) as ChapterRecoveryItem[]
}

export function listVolumeRecovery(
  connection: Connection,
  offset = 0,
  limit = 50,
  env: Env = systemEnv,
): VolumeRecoveryItem[] {
  // One that came back for a single chapter still has its others to bring back.
  const rows = connection
    .prepare(
      `SELECT id, project_id AS projectId, title, captured_at AS capturedAt, expires_at AS expiresAt,
         json_array_length(chapter_ids_json) AS chapterCount, NOT EXISTS (
           SELECT 1 FROM json_each(chapter_ids_json) AS listed
           WHERE NOT EXISTS (
             SELECT 1 FROM chapter_recovery_packages AS chapters
             WHERE chapters.source_chapter_id = listed.value AND chapters.project_id = volumes.project_id
               AND chapters.restored_chapter_id IS NULL AND chapters.expires_at > @now
           )
         ) AS canRestore
       FROM volume_recovery_packages AS volumes
       WHERE expires_at > @now AND (restored_volume_id IS NULL OR (canRestore AND chapterCount > 0))
       ORDER BY captured_at DESC, id LIMIT @limit OFFSET @offset`,
    )
    .all({ ...pageOf(offset, limit), now: env.now() }) as (Omit<VolumeRecoveryItem, 'canRestore'> & {
    canRestore: number
  })[]
  return rows.map((row) => ({ ...row, canRestore: row.canRestore === 1 }))
}

/** The text of a deleted chapter, for reading; null when its copy is gone or expired. */
export function previewChapterRecovery(
  connection: Connection,
  id: string,
  env: Env = systemEnv,
): { title: string; plainText: string } | null {
  const preview = connection
    .prepare(
      `SELECT coalesce(json_extract(package_json, '$.chapter.title'), title) AS title,
         coalesce(json_extract(package_json, '$.chapter.plain_text'), '') AS plainText
       FROM chapter_recovery_packages WHERE id = ? AND expires_at > ?`,
    )
    .get(id, env.now()) as { title: string; plainText: string } | undefined
  return preview ?? null
}

/** Discards the copy of a deleted chapter for good. One that was restored keeps its answer. */
export function purgeChapterRecovery(connection: Connection, id: string): { ok: true } {
  const discarded = connection
    .prepare(
      `DELETE FROM chapter_recovery_packages WHERE id = ? AND restored_chapter_id IS NULL
       RETURNING project_id, source_chapter_id, follows_chapter_id, followed_by_chapter_id`,
    )
    .get(id) as (Neighbours & { project_id: string; source_chapter_id: string }) | undefined
  if (discarded) {
    closeGap(connection, discarded.source_chapter_id, discarded)
    noteChange(connection, discarded.project_id, 'outline')
  }
  return { ok: true }
}

/** Deletes the copies whose time has passed. Of a restored one its answer stays, without the text. */
export function sweepExpiredChapterRecovery(connection: Connection, now: number): void {
  // One by one: each may stand beside the next.
  const expired = connection
    .prepare('SELECT id FROM chapter_recovery_packages WHERE expires_at <= ? AND restored_chapter_id IS NULL')
    .pluck()
    .all(now) as string[]
  for (const id of expired) purgeChapterRecovery(connection, id)
  connection
    .prepare(
      `UPDATE chapter_recovery_packages SET package_json = '{}', yjs_state = x''
       WHERE expires_at <= ? AND package_json <> '{}'`,
    )
    .run(now)
  connection.prepare('DELETE FROM volume_recovery_packages WHERE expires_at <= ?').run(now)
}

const RESTORED_AS = {
  chapter: 'SELECT restored_chapter_id FROM chapter_recovery_packages WHERE source_chapter_id = ?',
  asset: 'SELECT asset_id FROM restored_events WHERE deleted_asset_id = ?',
}

/** The id of a chapter today, or of an asset: what came back from the trash has another than before. */
function presentId(connection: Connection, kind: keyof typeof RESTORED_AS, knownId: string): string {
  const find = statement(connection, RESTORED_AS[kind]).pluck()
  let id = knownId
  for (let next = find.get(id); typeof next === 'string'; next = find.get(id)) id = next
  return id
}

export const presentChapterId = (connection: Connection, id: string): string =>
  presentId(connection, 'chapter', id)

/** Only events come back, with the chapter that told of them. */
export const presentAssetId = (connection: Connection, id: string): string =>
  presentId(connection, 'asset', id)
