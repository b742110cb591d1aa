import { atOneMoment, type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import {
  computeSyncContentHash,
  type EntityPayload,
  METADATA_ENTITY_REGISTRY,
  recordEntityCreate,
  recordEntityUpdate,
  snapshotEntityPayload,
  tombstoneEntity,
} from '../../sync/outbox/index.ts'
import { listReferenceRows, type ReferenceRow } from '../store/references.ts'

// An author's own skills have copies that travel to their other devices: one row for the skill and one for each of its
// references. Whether a skill is on, and what the marketplace says of it, stays on the device. A deleted copy lives
// again only if another device has written on in it: who wants the skill back makes a new one.

export const SKILL_COPIES = 'user_skill_contents'
export const REFERENCE_COPIES = 'user_skill_reference_contents'
export type CopyTable = typeof SKILL_COPIES | typeof REFERENCE_COPIES

/** Names the exact references that make up a skill, so that nobody uses half of it. */
export interface ManifestEntry {
  id: string
  hash: string
  position: number
}

export function recordCopy(connection: Connection, table: CopyTable, payload: EntityPayload, env: Env): void {
  const id = String(payload.id)
  const stored = snapshotEntityPayload(connection, table, id)
  if (stored && stored.deleted_at !== null)
    throw new Error('A deleted skill identity must be copied to a new skill.')
  const hash = computeSyncContentHash(table, payload)
  // What stands in "content_hash" proves nothing: a row that was made of two has it from one of them.
  if (stored && computeSyncContentHash(table, stored) === hash) return
  const columns = METADATA_ENTITY_REGISTRY[table].columns.filter(
    (column) => !['version', 'updated_by_device_id', 'content_hash', 'deleted_at'].includes(column),
  )
  const values = Object.fromEntries(columns.map((column) => [column, payload[column] ?? null]))
  statement(
    connection,
    `INSERT INTO ${table} (${columns.join(', ')}, content_hash)
     VALUES (${columns.map((column) => `@${column}`).join(', ')}, @content_hash)
     ON CONFLICT (id) DO UPDATE SET
       ${[...columns, 'content_hash'].map((column) => `${column} = excluded.${column}`).join(', ')}`,
  ).run({ ...values, content_hash: hash })
  if (stored) recordEntityUpdate(connection, table, id, env)
  else recordEntityCreate(connection, table, id, env)
}

const hashOfReference = (row: ReferenceRow): string =>
  computeSyncContentHash(REFERENCE_COPIES, row as unknown as EntityPayload)

/**
 * Brings the copies of an author's skill up to date. For any other skill it does nothing. Copies of references that the skill
 * does not have stay: another device may have added them, and the skill that names them is still on its way.
 */
export function recordUserSkillContent(connection: Connection, id: string, env: Env = systemEnv): void {
  const skill = statement(connection, "SELECT * FROM agent_skills WHERE id = ? AND source = 'user'").get(id)
  if (!skill) return
  const references = listReferenceRows(connection, id)
  const manifest = references.map((row): ManifestEntry => ({
    id: row.id,
    hash: hashOfReference(row),
    position: row.position,
  }))
  recordCopy(
    connection,
    SKILL_COPIES,
    { ...(skill as EntityPayload), reference_manifest_json: JSON.stringify(manifest) },
    env,
  )
  for (const row of references) recordCopy(connection, REFERENCE_COPIES, row as unknown as EntityPayload, env)
}

const liveReferenceCopies = (connection: Connection, skillId: string): string[] =>
  statement(connection, `SELECT id FROM ${REFERENCE_COPIES} WHERE skill_id = ? AND deleted_at IS NULL`)
    .pluck()
    .all(skillId) as string[]

/** A skill that has no copies yet gets some first: other devices may know it from an earlier version. */
export function tombstoneUserSkillContent(
  connection: Connection,
  id: string,
  givenEnv: Env = systemEnv,
): void {
  const env = atOneMoment(givenEnv)
  if (!findLiveCopy(connection, SKILL_COPIES, id)) recordUserSkillContent(connection, id, env)
  for (const copyId of liveReferenceCopies(connection, id))
    tombstoneEntity(connection, REFERENCE_COPIES, copyId, env)
  tombstoneEntity(connection, SKILL_COPIES, id, env)
}

/** Makes copies of skills that are older than copies are. Answers how many. */
export function seedUserSkillContentPage(connection: Connection, limit = 20, env: Env = systemEnv): number {
  const ids = statement(
    connection,
    `SELECT id FROM agent_skills
     WHERE source = 'user' AND id NOT IN (SELECT id FROM ${SKILL_COPIES}) ORDER BY id LIMIT ?`,
  )
    .pluck()
    .all(limit) as string[]
  for (const id of ids) recordUserSkillContent(connection, id, env)
  return ids.length
}

export const findLiveCopy = (connection: Connection, table: CopyTable, id: string) =>
  statement(connection, `SELECT * FROM ${table} WHERE id = ? AND deleted_at IS NULL`).get(id) as
    | EntityPayload
    | undefined

export const isCopyDeleted = (connection: Connection, skillId: string): boolean =>
  statement(connection, `SELECT 1 FROM ${SKILL_COPIES} WHERE id = ? AND deleted_at IS NOT NULL`).get(
    skillId,
  ) !== undefined

/** What an author's skill is called, or was before it was deleted. */
export const findNameOfCopy = (connection: Connection, skillId: string): string | undefined =>
  statement(connection, `SELECT coalesce(display_name, name) FROM ${SKILL_COPIES} WHERE id = ?`)
    .pluck()
    .get(skillId) as string | undefined

export function readManifest(skill: EntityPayload): ManifestEntry[] {
  const entries: unknown = JSON.parse(String(skill.reference_manifest_json))
  const isWhole = (entry: Partial<ManifestEntry> | null) =>
    typeof entry?.id === 'string' && typeof entry.hash === 'string' && Number.isInteger(entry.position)
  if (!Array.isArray(entries) || !entries.every(isWhole)) throw new Error('Unreadable skill manifest.')
  return entries as ManifestEntry[]
}

/** Whether all references that a skill names have arrived as it names them. */
export const hasCompleteUserSkillManifest = (connection: Connection, skill: EntityPayload): boolean =>
  readManifest(skill).every((entry) => {
    const copy = findLiveCopy(connection, REFERENCE_COPIES, entry.id)
    return (
      copy !== undefined &&
      copy.skill_id === skill.id &&
      computeSyncContentHash(REFERENCE_COPIES, copy) === entry.hash &&
      copy.position === entry.position
    )
  })
