import type { Database } from 'better-sqlite3'
import { nextCursor } from './copies.ts'
import { findEntity, type StoredEntity } from './rows.ts'

export interface ContentDeletion {
  /** Under which it is asked for, however often. */
  commandId: string
  entityType: string
  targetId: string
  /** How far whoever deletes had read the rows. */
  knownCursor: string
  /** The same for the texts of chapters, by their ids. */
  textCursors: Readonly<Record<string, string>>
  /** The keys of updates that they have sent themselves and not read back. */
  ownUpdateIds: readonly string[]
}

export interface Deleted {
  isKept: boolean
  freedBytes: number
  /** The keys of pictures that nothing shows any more. */
  pictures: string[]
}

/** Deletes a novel for good, or the text of a deleted chapter, once for each command. */
export function deleteContent(copy: Database, deletion: ContentDeletion, now: number): Deleted {
  const { commandId, entityType, targetId } = deletion
  const freedBefore = copy
    .prepare('SELECT freed_bytes FROM done_deletions WHERE command_id = ?')
    .pluck()
    .get(commandId) as number | undefined
  if (freedBefore !== undefined) return { isKept: false, freedBytes: freedBefore, pictures: [] }
  const held = findEntity(copy, entityType, targetId)
  const isNovel = entityType === 'projects'
  const isKept = isNovel
    ? hasChangedSince(copy, deletion)
    : held?.isDeleted === 0 || hasUnreadText(copy, targetId, deletion)
  const deleted = { isKept, freedBytes: 0, pictures: [] }
  if (isKept) return deleted
  if (held && !held.isGone)
    Object.assign(deleted, isNovel ? freeNovel(copy, held, now) : { freedBytes: freeText(copy, targetId) })
  copy
    .prepare('INSERT INTO done_deletions (command_id, freed_bytes) VALUES (?, ?)')
    .run(commandId, deleted.freedBytes)
  return deleted
}

const ASSETS_OF_NOVEL = `SELECT local_id FROM entities
  WHERE entity_type = 'assets' AND payload ->> 'project_id' = @projectId`

/** Whoever deleted the novel has never seen what was written since. What the cloud itself has changed nobody has written. */
function hasChangedSince(copy: Database, deletion: ContentDeletion): boolean {
  const { targetId: projectId, knownCursor } = deletion
  const changed = copy
    .prepare(
      `SELECT 1 FROM entities
       WHERE cursor > CAST(@knownCursor AS INTEGER) AND device_id <> '' AND NOT is_deleted AND (
         (entity_type = 'projects' AND local_id = @projectId) OR payload ->> 'project_id' = @projectId
         OR (payload ->> 'project_id' IS NULL AND payload ->> 'asset_id' IN (${ASSETS_OF_NOVEL}))
       ) LIMIT 1`,
    )
    .get({ projectId, knownCursor })
  if (changed) return true
  const chapters = copy
    .prepare(
      `SELECT local_id FROM entities
       WHERE entity_type = 'chapters' AND payload ->> 'project_id' = ? AND NOT is_deleted`,
    )
    .pluck()
    .all(projectId) as string[]
  return chapters.some((chapterId) => hasUnreadText(copy, chapterId, deletion))
}

function hasUnreadText(
  copy: Database,
  chapterId: string,
  { knownCursor, textCursors, ownUpdateIds }: ContentDeletion,
): boolean {
  // A snapshot in the place of an own update also holds what stood before it.
  const find = copy.prepare(
    `SELECT 1 FROM updates WHERE chapter_id = ? AND cursor > CAST(? AS INTEGER) AND (
       is_compacted OR cursor NOT IN (
         SELECT cursor FROM update_keys WHERE key IN (SELECT value FROM json_each(?))
       )
     ) LIMIT 1`,
  )
  const cursor = textCursors[chapterId] ?? knownCursor
  return find.get(chapterId, cursor, JSON.stringify(ownUpdateIds)) !== undefined
}

/** Nobody sends it anything until its row lives again. */
function freeText(copy: Database, chapterId: string): number {
  copy.prepare('INSERT OR IGNORE INTO freed_texts (chapter_id) VALUES (?)').run(chapterId)
  const freed = copy.prepare('DELETE FROM updates WHERE chapter_id = ? RETURNING length(bytes)').pluck()
  return sum(freed.all(chapterId) as number[])
}

/** Only word of the deletion is left, for computers that have not heard of it. */
function freeNovel(copy: Database, novel: StoredEntity, now: number): Omit<Deleted, 'isKept'> {
  const { localId: projectId, version } = novel
  moveSharedAssets(copy, projectId, now)
  const rows = copy
    .prepare(
      `DELETE FROM entities WHERE payload ->> 'project_id' = @projectId OR payload ->> 'asset_id' IN (${ASSETS_OF_NOVEL})
       RETURNING entity_type AS entityType, local_id AS localId, payload`,
    )
    .all({ projectId }) as { entityType: string; localId: string; payload: string }[]
  copy
    .prepare(
      `UPDATE entities SET cursor = ?, version = ?, device_id = '', content_hash = '', is_deleted = 1, payload = '{}',
         updated_at = ? WHERE entity_type = 'projects' AND local_id = ?`,
    )
    .run(nextCursor(copy), version + 1, now, projectId)
  copy.prepare('INSERT OR IGNORE INTO gone_novels (project_id) VALUES (?)').run(projectId)
  const chapters = rows.filter(({ entityType }) => entityType === 'chapters')
  const texts = chapters.map(({ localId }) => freeText(copy, localId))
  const payloads = [novel, ...rows].map(({ payload }) => payload)
  const isShown = copy.prepare("SELECT 1 FROM entities WHERE payload LIKE '%' || ? || '%' LIMIT 1")
  return {
    freedBytes: sum([...texts, ...payloads.map(({ length }) => length)]),
    pictures: [...new Set(payloads.flatMap(picturesIn))].filter((key) => !isShown.get(key.split('/').at(-1))),
  }
}

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0)

/** The address of a picture may have the slashes of its key encoded. */
const picturesIn = (payload: string): string[] =>
  payload.replaceAll('%2F', '/').match(/images\/[^/"]+\/[0-9a-f]{64}\.[a-z0-9]{1,5}/g) ?? []

/** What other novels use goes to the first of them, as it does on the computer that deletes the novel. */
function moveSharedAssets(copy: Database, projectId: string, now: number): void {
  const shared = copy
    .prepare(
      `SELECT assets.local_id AS id, min(links.payload ->> 'project_id') AS home FROM entities AS assets
       JOIN entities AS links ON links.entity_type = 'project_assets' AND NOT links.is_deleted
         AND links.payload ->> 'asset_id' = assets.local_id AND links.payload ->> 'project_id' <> @projectId
       WHERE assets.entity_type = 'assets' AND NOT assets.is_deleted AND assets.payload ->> 'project_id' = @projectId
       GROUP BY assets.local_id`,
    )
    .all({ projectId }) as { id: string; home: string }[]
  const change = (entityType: string, id: string, column: string, value: string | null) =>
    copy
      .prepare(
        `UPDATE entities SET cursor = ?, version = version + 1, device_id = '', content_hash = '', updated_at = ?,
           payload = json_set(payload, '$.' || ?, ?, '$.version', version + 1)
         WHERE entity_type = ? AND local_id = ?`,
      )
      .run(nextCursor(copy), now, column, value, entityType, id)
  for (const { id, home } of shared) {
    change('assets', id, 'project_id', home)
    const event = findEntity(copy, 'asset_event_details', id)
    // It no longer belongs to the chapter that told it: that one goes.
    if (event?.payload.includes('"source_chapter_id":"'))
      change('asset_event_details', id, 'source_chapter_id', null)
  }
}
