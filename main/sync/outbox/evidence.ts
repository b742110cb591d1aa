import { type Connection, statement } from '../../runtime/index.ts'
import type { EntityTable } from './entity-registry.ts'
import { getVaultOwner } from './identity.ts'
import { computeSyncContentHash, type EntityPayload } from './snapshot.ts'

/**
 * What this device knows about an entity's copy in the cloud: whether it ever tried to send it, and what the
 * backend confirmed. It decides what becomes of a row that the backend no longer holds.
 */
interface EvidenceRow {
  origin: 'never-sent' | 'legacy-unknown'
  attempted_version: number | null
  confirmed_version: number | null
  confirmed_hash: string | null
  confirmed_deleted: number | null
  confirmed_generation: number | null
}

interface EntityVersion {
  entityType: EntityTable
  localId: string
  version: number
  contentHash: string | null
}

type AbsenceVerdict = 'hide-unchanged' | 'recover-edited' | 'keep-new' | 'recover-ambiguous'

/** Only a creation tells where an entity comes from; what is known already stays. */
export function recordEntityOrigin(
  connection: Connection,
  entityTable: EntityTable,
  entityId: string,
  isCreate: boolean,
): void {
  if (!isCreate) return
  statement(
    connection,
    `INSERT OR IGNORE INTO sync_entity_evidence (owner_user_id, entity_type, local_id, origin)
     VALUES (?, ?, ?, 'never-sent')`,
  ).run(getVaultOwner(connection) ?? '', entityTable, entityId)
}

/** Noted before an operation is sent: whether it arrived may never become known. */
export function recordEntityAttempt(
  connection: Connection,
  owner: string,
  entity: EntityVersion,
  generation: number,
): void {
  statement(
    connection,
    `INSERT INTO sync_entity_evidence (
       owner_user_id, entity_type, local_id, attempted_version, attempted_hash, attempted_generation
     ) VALUES (?, ?, ?, ?, ?, ?)
     ON CONFLICT (owner_user_id, entity_type, local_id) DO UPDATE SET
       attempted_version = excluded.attempted_version,
       attempted_hash = excluded.attempted_hash,
       attempted_generation = excluded.attempted_generation`,
  ).run(owner, entity.entityType, entity.localId, entity.version, entity.contentHash, generation)
}

/** Within one generation of the backend's data a confirmation never goes back to a lower version. */
export function recordEntityConfirmation(
  connection: Connection,
  owner: string,
  entity: EntityVersion & { deleted: boolean; words?: string },
  generation: number,
): void {
  statement(
    connection,
    `INSERT INTO sync_entity_evidence (
       owner_user_id, entity_type, local_id, confirmed_version, confirmed_hash, confirmed_deleted,
       confirmed_generation, confirmed_words
     ) VALUES (?, ?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (owner_user_id, entity_type, local_id) DO UPDATE SET
       confirmed_version = excluded.confirmed_version,
       confirmed_hash = excluded.confirmed_hash,
       confirmed_deleted = excluded.confirmed_deleted,
       confirmed_generation = excluded.confirmed_generation,
       confirmed_words = excluded.confirmed_words
     WHERE confirmed_generation IS NOT excluded.confirmed_generation
       OR confirmed_version IS NULL
       OR excluded.confirmed_version >= confirmed_version`,
  ).run(
    owner,
    entity.entityType,
    entity.localId,
    entity.version,
    entity.contentHash,
    Number(entity.deleted),
    generation,
    entity.words ?? null,
  )
}

/** What the cloud was last known to have of a row, and what this device last tried to send. */
export interface KnownCopy {
  /** 0 when nothing is known. */
  confirmedVersion: number
  /** Whether that was a deletion; still known when the cloud has lost the row. */
  isDeleted: boolean
  attemptedVersion: number | null
  attemptedHash: string | null
  /** A digest of the author's words in the confirmed version. */
  confirmedWords: string | null
}

export function readKnownCopy(
  connection: Connection,
  owner: string,
  entityType: EntityTable,
  localId: string,
): KnownCopy {
  const known = statement(
    connection,
    `SELECT coalesce(confirmed_version, 0) AS confirmedVersion, confirmed_deleted AS isDeleted,
       attempted_version AS attemptedVersion, attempted_hash AS attemptedHash, confirmed_words AS confirmedWords
     FROM sync_entity_evidence WHERE owner_user_id = ? AND entity_type = ? AND local_id = ?`,
  ).get(owner, entityType, localId) as
    | (Omit<KnownCopy, 'isDeleted'> & { isDeleted: 0 | 1 | null })
    | undefined
  return known ? { ...known, isDeleted: known.isDeleted === 1 } : UNKNOWN_COPY
}

export interface LivingCopy {
  localId: string
  version: number
}

/** Some rows of a table that the cloud was last known to have, in the order of their ids. */
export function listLivingCopies(
  connection: Connection,
  owner: string,
  entityType: EntityTable,
  { afterId, limit }: { afterId: string; limit: number },
): LivingCopy[] {
  return statement(
    connection,
    `SELECT local_id AS localId, confirmed_version AS version FROM sync_entity_evidence
     WHERE owner_user_id = ? AND entity_type = ? AND local_id > ? AND confirmed_version > 0 AND confirmed_deleted = 0
     ORDER BY local_id LIMIT ?`,
  ).all(owner, entityType, afterId, limit) as LivingCopy[]
}

const UNKNOWN_COPY: KnownCopy = {
  confirmedVersion: 0,
  isDeleted: false,
  attemptedVersion: null,
  attemptedHash: null,
  confirmedWords: null,
}

/** The cloud holds nothing any more of what this device knew there. */
export function forgetKnownCopies(connection: Connection, owner: string): void {
  connection.prepare(`${FORGET} WHERE owner_user_id = ?`).run(owner)
}

/** The cloud has lost one row. */
export function forgetKnownCopy(
  connection: Connection,
  owner: string,
  entityType: EntityTable,
  localId: string,
): void {
  statement(connection, `${FORGET} WHERE owner_user_id = ? AND entity_type = ? AND local_id = ?`).run(
    owner,
    entityType,
    localId,
  )
}

/** Not whether it was deleted by itself: a row that went with its chapter looks the same. */
const FORGET = `UPDATE sync_entity_evidence SET origin = 'never-sent', attempted_version = NULL,
  attempted_hash = NULL, attempted_generation = NULL, confirmed_version = NULL, confirmed_hash = NULL,
  confirmed_generation = NULL, confirmed_words = NULL`

/** What to do with a local row that the backend's data no longer holds; in doubt it is kept for recovery. */
export function classifyAbsentEntity(
  connection: Connection,
  owner: string,
  entityTable: EntityTable,
  entityId: string,
  payload: EntityPayload,
  generation: number,
): AbsenceVerdict {
  const evidence = connection
    .prepare(
      `SELECT origin, attempted_version, confirmed_version, confirmed_hash, confirmed_deleted,
         confirmed_generation
       FROM sync_entity_evidence WHERE owner_user_id = ? AND entity_type = ? AND local_id = ?`,
    )
    .get(owner, entityTable, entityId) as EvidenceRow | undefined
  if (!evidence) return 'recover-ambiguous'
  if (evidence.confirmed_version !== null && evidence.confirmed_generation === generation) {
    const isUnchanged =
      evidence.confirmed_deleted === 0 &&
      evidence.confirmed_hash === computeSyncContentHash(entityTable, payload)
    return isUnchanged ? 'hide-unchanged' : 'recover-edited'
  }
  const neverLeft = evidence.attempted_version === null && evidence.confirmed_version === null
  return evidence.origin === 'never-sent' && neverLeft ? 'keep-new' : 'recover-ambiguous'
}
