import { SKILL_NAME_MAX_CHARS } from '../../../shared/skills/index.ts'
import { type Connection, type Env, statement, systemEnv, warnErrorMetadata } from '../../runtime/index.ts'
import { computeSyncContentHash, type EntityPayload } from '../../sync/outbox/index.ts'
import { projectUserSkillContent } from './arriving-copy.ts'
import {
  hasCompleteUserSkillManifest,
  type ManifestEntry,
  readManifest,
  recordCopy,
  REFERENCE_COPIES,
  SKILL_COPIES,
} from './record-copy.ts'

/**
 * Two devices may have changed different references of one skill, and the copy of the skill that has won names only what one
 * of them did. Names all that live: whoever removes a reference deletes its copy. For when nothing more is on its way.
 */
export function joinSkillReferences(connection: Connection, env: Env = systemEnv): void {
  const skills = statement(connection, `SELECT * FROM ${SKILL_COPIES} WHERE deleted_at IS NULL`).all()
  for (const skill of skills as EntityPayload[]) {
    try {
      joinReferencesOf(connection, skill, env)
    } catch (error) {
      if (!connection.inTransaction) throw error
      // Another program's idea of a skill must not keep everything else from its way.
      warnErrorMetadata('[skills] a skill from another device cannot be used here', error)
    }
  }
}

function joinReferencesOf(connection: Connection, skill: EntityPayload, env: Env): void {
  const copies = statement(
    connection,
    `SELECT * FROM ${REFERENCE_COPIES} WHERE skill_id = ? ORDER BY position, id`,
  ).all(skill.id) as EntityPayload[]
  const known = new Set(copies.map(({ id }) => id))
  // One that has never been here is still to come.
  if (readManifest(skill).some(({ id }) => !known.has(id))) return
  const living = copies.filter((copy) => copy.deleted_at === null)
  const names = namesApart(living.map(({ name }) => String(name)))
  const references = living.map((copy, position): EntityPayload => ({
    ...copy,
    name: names[position],
    position,
  }))
  const manifest = references.map((row, position): ManifestEntry => ({
    id: String(row.id),
    hash: computeSyncContentHash(REFERENCE_COPIES, row),
    position,
  }))
  const named = JSON.stringify(manifest)
  // It may name them as they are to be: one that came back from a deletion has the place that it had there.
  if (named === skill.reference_manifest_json && hasCompleteUserSkillManifest(connection, skill)) return
  for (const row of references) recordCopy(connection, REFERENCE_COPIES, row, env)
  // As long as the author has yet to decide between two texts, each device has its own, and would name it against the other's
  // for ever.
  if (isInQuestion(connection, skill.id))
    statement(connection, `UPDATE ${SKILL_COPIES} SET reference_manifest_json = ? WHERE id = ?`).run(
      named,
      skill.id,
    )
  else recordCopy(connection, SKILL_COPIES, { ...skill, reference_manifest_json: named }, env)
  projectUserSkillContent(connection, SKILL_COPIES, String(skill.id))
}

/** Two devices may have given one name twice. The first keeps it, and so does whoever has a name of its own: links lead there. */
function namesApart(given: readonly string[]): string[] {
  // An earlier version made some too long.
  const wanted = given.map((name) => name.slice(0, SKILL_NAME_MAX_CHARS))
  const taken = new Set(wanted)
  return wanted.map((name, place) => {
    if (wanted.indexOf(name) === place) return name
    let apart = name
    for (let count = 2; taken.has(apart); count++) {
      const end = `-${count}`
      apart = name.slice(0, SKILL_NAME_MAX_CHARS - end.length) + end
    }
    taken.add(apart)
    return apart
  })
}

const isInQuestion = (connection: Connection, skillId: unknown): boolean =>
  statement(
    connection,
    `SELECT 1 FROM ${REFERENCE_COPIES} WHERE skill_id = ? AND deleted_at IS NULL AND id IN (
       SELECT entity_id FROM sync_conflicts WHERE entity_table = '${REFERENCE_COPIES}' AND resolved_at IS NULL
     )`,
  ).get(skillId) !== undefined
