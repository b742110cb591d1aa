import type { Database } from 'better-sqlite3'
import { MetadataOperationOutcome as Outcome, type MetadataOperation } from '../../proto/index.ts'
import { nextCursor } from './copies.ts'

export interface StoredEntity {
  entityType: string
  localId: string
  cursor: number
  version: number
  deviceId: string
  contentHash: string
  isDeleted: 0 | 1
  payload: string
  updatedAt: number
  /** A novel that was deleted for good. */
  isGone: 0 | 1
}

const COLUMNS = `entity_type AS entityType, local_id AS localId, cursor, version, device_id AS deviceId,
  content_hash AS contentHash, is_deleted AS isDeleted, payload, updated_at AS updatedAt,
  entity_type = 'projects' AND local_id IN (SELECT project_id FROM gone_novels) AS isGone`

export function findEntity(copy: Database, entityType: string, localId: string): StoredEntity | undefined {
  return copy
    .prepare(`SELECT ${COLUMNS} FROM entities WHERE entity_type = ? AND local_id = ?`)
    .get(entityType, localId) as StoredEntity | undefined
}

/** Only the newest version of a row is left, so from the start the feed is all that there is. */
export function listEntitiesAfter(copy: Database, cursor: number, limit: number): StoredEntity[] {
  return copy
    .prepare(`SELECT ${COLUMNS} FROM entities WHERE cursor > ? ORDER BY cursor LIMIT ?`)
    .all(cursor, limit) as StoredEntity[]
}

/** Takes a row, or says why it stays as it was. */
export function takeEntity(copy: Database, operation: MetadataOperation, now: number): Outcome {
  const { entityType, localId } = operation
  const payload = objectIn(operation.payload)
  if (!payload) return Outcome.REJECTED
  const held = findEntity(copy, entityType, localId)
  const outcome = held ? judge(held, operation) : judgeNew(copy, operation, payload)
  if (outcome !== Outcome.ACCEPTED || (held && isSame(held, operation))) return outcome
  copy
    .prepare(
      `INSERT OR REPLACE INTO entities (
         entity_type, local_id, cursor, version, device_id, content_hash, is_deleted, payload, updated_at
       ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      entityType,
      localId,
      nextCursor(copy),
      Number(operation.version),
      operation.updatedByDeviceId,
      operation.contentHash,
      Number(operation.deleted),
      operation.payload,
      now,
    )
  // It lives again, and so may all that hangs on it.
  if (!operation.deleted && entityType === 'projects')
    copy.prepare('DELETE FROM gone_novels WHERE project_id = ?').run(localId)
  if (!operation.deleted && entityType === 'chapters')
    copy.prepare('DELETE FROM freed_texts WHERE chapter_id = ?').run(localId)
  return outcome
}

function judge(held: StoredEntity, operation: MetadataOperation): Outcome {
  const version = Number(operation.version)
  if (isSame(held, operation)) return Outcome.ACCEPTED
  // Otherwise a row that the sender has never seen would be gone from the feed, and with it its words.
  if (operation.compareVersion && Number(operation.expectedVersion) !== held.version)
    return Outcome.SKIPPED_STALE
  if (held.isDeleted && !operation.deleted && !operation.restore) return Outcome.SKIPPED_TOMBSTONE
  if (held.version > version) return Outcome.SKIPPED_STALE
  return held.version === version ? Outcome.CONFLICT : Outcome.ACCEPTED
}

/**
 * Who has only put a novel in the bin has yet to hear that it is gone for good. Deletions have no hash: two computers may have
 * deleted the row with different words in it.
 */
const isSame = (held: StoredEntity, { version, deleted, contentHash, payload }: MetadataOperation) =>
  !held.isGone &&
  held.version === Number(version) &&
  Boolean(held.isDeleted) === deleted &&
  (deleted ? held.payload === payload : held.contentHash === contentHash)

/** What a row belongs to, by the column that says it. */
const PARENTS = {
  project_id: 'projects',
  asset_id: 'assets',
  plotline_id: 'plotlines',
  skill_id: 'user_skill_contents',
}

function judgeNew(
  copy: Database,
  { deleted }: MetadataOperation,
  payload: Readonly<Record<string, unknown>>,
): Outcome {
  const isGone = copy.prepare('SELECT 1 FROM gone_novels WHERE project_id = ?')
  if (typeof payload.project_id === 'string' && isGone.get(payload.project_id))
    return Outcome.SKIPPED_TOMBSTONE
  const isMissing = ([column, entityType]: [string, string]) =>
    typeof payload[column] === 'string' && !findEntity(copy, entityType, payload[column])
  // Deletions come before all else.
  return !deleted && Object.entries(PARENTS).some(isMissing) ? Outcome.DEFERRED_PARENT : Outcome.ACCEPTED
}

function objectIn(json: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(json)
    return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : undefined
  } catch {
    return undefined
  }
}
