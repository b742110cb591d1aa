/*
 * Turns the stored copies of an author's skill into the agent_skills and agent_skill_references
 * rows, or deletes those rows once the copy is marked deleted. A change to the skill's copy or to
 * one of its references leads to the same skill, which is rebuilt as a whole. The manifest, the
 * content checks and the look at the local row come before the first write, so a refused or
 * unfinished skill leaves the present rows as they were. No transaction is opened here: undoing a
 * failure between the writes is up to the caller.
 */
import {
  isReservedSkillName,
  isSkillSlug,
  SKILL_AGENTS,
  type SkillAgent,
} from '../../../shared/skills/index.ts'
import { type Connection, noteChange, statement } from '../../runtime/index.ts'
import type { EntityPayload } from '../../sync/outbox/index.ts'
import { clearResolvedSkillCache } from '../bindings/bindings.ts'
import { assertSkillDescriptionStrict, deriveActivation } from '../store/checks.ts'
import { deleteSkillReferences } from '../store/references.ts'
import { findSkillRow } from '../store/skill-rows.ts'
import {
  type CopyTable,
  findLiveCopy,
  hasCompleteUserSkillManifest,
  readManifest,
  REFERENCE_COPIES,
  SKILL_COPIES,
} from './record-copy.ts'

/**
 * Takes what another device wrote into the skills of this one. Copies arrive one by one, in any order, and a skill waits
 * until it is whole. New ones are switched off: what the assistant follows here is decided here.
 */
export function projectUserSkillContent(connection: Connection, table: CopyTable, id: string): void {
  const skillId =
    table === SKILL_COPIES
      ? id
      : statement(connection, `SELECT skill_id FROM ${REFERENCE_COPIES} WHERE id = ?`).pluck().get(id)
  const copy = statement(connection, `SELECT * FROM ${SKILL_COPIES} WHERE id = ?`).get(skillId) as
    | EntityPayload
    | undefined
  if (!copy) return
  // Comes before the manifest is read, since an unreadable manifest throws and would keep a
  // deleted skill in place.
  if (copy.deleted_at !== null) return removeActive(connection, String(copy.id))
  const manifest = readManifest(copy)
  // Positions 0, 1, 1 make a set of two out of three entries and throw, even while references are
  // still on their way.
  for (const key of ['id', 'position'] as const) {
    if (new Set(manifest.map((entry) => entry[key])).size < manifest.length)
      throw new Error('Duplicate skill reference identity or position.')
  }
  // A reference that is absent, deleted, or of another hash or position ends the run quietly; an
  // earlier whole version stays in use.
  if (!hasCompleteUserSkillManifest(connection, copy)) return
  const references = manifest.map((entry) => findLiveCopy(connection, REFERENCE_COPIES, entry.id)!)
  checkCopy(copy, references)
  const local = findSkillRow(connection, String(copy.id))
  if (local && local.source !== 'user') throw new Error('Cloud skill identity collides with a local package.')
  // An update leaves enabled, default_enabled and protected alone, so a skill switched on here
  // stays on when new text arrives. Activation is derived from can_auto_trigger and overrides
  // whatever the copy holds.
  statement(
    connection,
    `INSERT INTO agent_skills (
       id, name, display_name, display_name_en, description, description_en, body_markdown, body_markdown_en,
       target_agents, can_auto_trigger, can_command, category, contains_user_prose, activation, source, enabled,
       default_enabled, protected
     ) VALUES (
       @id, @name, @display_name, @display_name_en, @description, @description_en, @body_markdown, @body_markdown_en,
       @target_agents, @can_auto_trigger, @can_command, @category, @contains_user_prose, @activation, 'user', 0, 0, 0
     )
     ON CONFLICT (id) DO UPDATE SET
       name = excluded.name, display_name = excluded.display_name, display_name_en = excluded.display_name_en,
       description = excluded.description, description_en = excluded.description_en,
       body_markdown = excluded.body_markdown, body_markdown_en = excluded.body_markdown_en,
       target_agents = excluded.target_agents, can_auto_trigger = excluded.can_auto_trigger,
       can_command = excluded.can_command, category = excluded.category,
       contains_user_prose = excluded.contains_user_prose, activation = excluded.activation`,
  ).run({ ...copy, activation: deriveActivation(copy.can_auto_trigger === 1) })
  // Clearing all first drops references that the manifest no longer names and leaves no old row
  // for the inserts to meet.
  deleteSkillReferences(connection, String(copy.id))
  for (const reference of references) {
    statement(
      connection,
      `INSERT INTO agent_skill_references (
         id, skill_id, name, description, description_en, body_markdown, body_markdown_en, position
       ) VALUES (
         @id, @skill_id, @name, @description, @description_en, @body_markdown, @body_markdown_en, @position
       )`,
    ).run(reference)
  }
  clearResolvedSkillCache(connection, String(copy.id))
  noteChange(connection, null, 'skills')
}

/**
 * A null body becomes empty and is refused below, whereas String(null) would pass as the text
 * "null".
 */
const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

function checkCopy(skill: EntityPayload, references: readonly EntityPayload[]): void {
  const name = textOf(skill.name)
  if (!isSkillSlug(name) || isReservedSkillName(name)) throw new Error('Invalid user skill name.')
  assertSkillDescriptionStrict(textOf(skill.description))
  if (!textOf(skill.body_markdown).trim()) throw new Error('Skill content is required.')
  // Nothing is trimmed: a space after a comma stays part of the target and must match too.
  const targets = textOf(skill.target_agents).split(',')
  if (!targets.every((target) => SKILL_AGENTS.includes(target as SkillAgent)))
    throw new Error('Invalid skill target.')
  const flags = [skill.can_auto_trigger, skill.can_command, skill.contains_user_prose]
  if (!flags.every((flag) => flag === 0 || flag === 1)) throw new Error('Invalid skill flag.')
  // Flags 0, 0, 1 fail: containing user prose starts nothing.
  if (!flags[0] && !flags[1]) throw new Error('Skill has no trigger.')
  const names = new Set(references.map((reference) => textOf(reference.name)))
  const areWhole = references.every(
    (reference) =>
      isSkillSlug(textOf(reference.name)) &&
      textOf(reference.description).trim() &&
      textOf(reference.body_markdown).trim(),
  )
  // Without references this passes: every() holds for an empty list, and 0 is not below 0.
  if (!areWhole || names.size < references.length) throw new Error('Invalid skill reference.')
}

/** Another device has deleted the skill. Novels keep their bindings to it, which lead nowhere. */
function removeActive(connection: Connection, id: string): void {
  const local = findSkillRow(connection, id)
  // A repeated deletion ends here and notes no change.
  if (!local) return
  if (local.source !== 'user') throw new Error('Cloud skill identity collides with a local package.')
  deleteSkillReferences(connection, id)
  clearResolvedSkillCache(connection, id)
  statement(connection, 'DELETE FROM agent_skills WHERE id = ?').run(id)
  noteChange(connection, null, 'skills')
}
