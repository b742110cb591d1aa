/*
 * Keeps which skills a novel follows, as rows that are synchronised between devices. A row names
 * its skill by kind and reference, and reading looks up which local skill that is now. Taking on a
 * skill first checks the styles it replaces, the skill itself and the room in the assistant's
 * list, and only then writes. Letting go leaves a tombstone that a later activation revives,
 * because the id follows from novel and reference. Inserts, restores and tombstones go through the
 * outbox functions, so a change that bypasses them would not be recorded there.
 */
import { createHash } from 'node:crypto'
import type {
  SkillBindingResult,
  SkillLocale,
  SkillSource,
  SkillSummary,
} from '../../../shared/skills/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { recordEntityCreate, recordEntityRestore, tombstoneEntity } from '../../sync/outbox/index.ts'
import { findSkillRow, isBindable, listSkillRows, localized } from '../store/skill-rows.ts'
import { candidateLineChars, evaluateSkillL1Budget, type SkillBudget } from './budget.ts'
import { deriveSkillRef, findSkillOfRef, resolveSkillIdForRef, type SkillRef } from './skill-ref.ts'

export interface SkillBinding {
  id: string
  projectId: string
  skillRefKind: SkillSource
  skillRef: string
  /** Null while this device has no such skill. */
  resolvedSkillId: string | null
  /**
   * Gives the order of a novel's skills. Taking a skill on again after letting it go sets it anew,
   * so the skill moves to the end.
   */
  createdAt: number
}

/** Frozen: two devices that bind the same skill to a novel write the same row. */
export const projectSkillBindingId = (projectId: string, { kind, ref }: SkillRef): string =>
  createHash('sha256')
    .update(JSON.stringify(['project_skill_bindings', projectId, kind, ref]))
    .digest('hex')

/** What a novel has taken on, the oldest first. */
export function listSkillBindings(connection: Connection, projectId: string): SkillBinding[] {
  // The stored resolved_skill_id is not read: the reference is resolved afresh for each row, so an
  // outdated value there does no harm. The id breaks ties between rows of the same time.
  const rows = statement(
    connection,
    `SELECT id, project_id AS projectId, skill_ref_kind AS skillRefKind, skill_ref AS skillRef, created_at AS createdAt
     FROM project_skill_bindings WHERE project_id = ? AND deleted_at IS NULL ORDER BY created_at, id`,
  ).all(projectId) as Omit<SkillBinding, 'resolvedSkillId'>[]
  return rows.map((row) => ({
    ...row,
    resolvedSkillId: resolveSkillIdForRef(connection, { kind: row.skillRefKind, ref: row.skillRef }),
  }))
}

/**
 * Bindings whose skill is not on this device drop out, so the result can be shorter than the list
 * of bindings. A novel yet to be made has none.
 */
export const listBoundSkillRowIds = (connection: Connection, projectId: string | null): string[] =>
  projectId === null
    ? []
    : listSkillBindings(connection, projectId).flatMap(({ resolvedSkillId }) => resolvedSkillId ?? [])

/** The ways of writing that a novel can take on. */
export const listBindableStylePresets = (connection: Connection, locale?: SkillLocale) =>
  listSkillRows(connection)
    .filter((row) => row.category === 'style' && row.quarantined_at === null && isBindable(row))
    .flatMap((row) => {
      // A row from which no reference can be derived is left out, as a binding could not name it.
      const ref = deriveSkillRef(row)
      return ref
        ? {
            id: row.id,
            name: row.name,
            displayName: localized(locale, row.display_name, row.display_name_en),
            description: localized(locale, row.description, row.description_en),
            source: ref.kind,
          }
        : []
    })
    .sort((one, other) => (one.name < other.name ? -1 : Number(one.name > other.name)))

/** The novels that follow a skill, without those in the recycle bin. */
function novelsWithSkill(connection: Connection, skillId: string): { id: string; title: string }[] {
  // Searches by reference, not by resolved_skill_id, so bindings whose stored id was cleared are
  // found too. An unknown skill, or one without a reference, has no novels.
  const row = findSkillRow(connection, skillId)
  const ref = row && deriveSkillRef(row)
  if (!ref) return []
  return statement(
    connection,
    `SELECT id, title FROM projects WHERE deleted_at IS NULL AND id IN (
       SELECT project_id FROM project_skill_bindings
       WHERE skill_ref_kind = ? AND skill_ref = ? AND deleted_at IS NULL)
     ORDER BY title, id`,
  ).all(ref.kind, ref.ref) as { id: string; title: string }[]
}

/**
 * Two novels with the same title give two entries.
 */
export const listNovelsWithSkill = (connection: Connection, skillId: string): string[] =>
  novelsWithSkill(connection, skillId).map(({ title }) => title)

export const countProjectsBoundToSkill = (connection: Connection, skillId: string): number =>
  novelsWithSkill(connection, skillId).length

/** The first list of skills in which a longer description has no room: everywhere, or in a novel that follows the skill. */
export function evaluateNewDescription(
  connection: Connection,
  { id, name, enabled, canAutoTrigger, targetAgents, description }: SkillSummary,
  wanted: string,
): SkillBudget | undefined {
  // Only growth is checked: a line that stays as long or gets shorter passes at once, as does a
  // skill that cannot trigger by itself.
  const candidateChars = candidateLineChars(name, wanted)
  if (!canAutoTrigger || candidateChars <= candidateLineChars(name, description)) return undefined
  // An enabled skill for two agents that three novels follow gives five lists to check. A disabled
  // one is checked only in its novels, where the other skills bound to the novel are counted as
  // well.
  const lists = [
    ...(enabled ? targetAgents.map((agent) => ({ agent })) : []),
    ...novelsWithSkill(connection, id).map(({ id: projectId }) => ({
      agent: 'writing' as const,
      additionalResidentSkillIds: listBoundSkillRowIds(connection, projectId),
    })),
  ]
  // The skill's own id is excluded, since the bound ids of its novels contain it too and the
  // candidate line already stands for it.
  return lists
    .map((list) => evaluateSkillL1Budget(connection, { ...list, candidateChars, excludeSkillId: id }))
    .find(({ fits }) => !fits)
}

type Refusal = Exclude<SkillBindingResult, { ok: true }>
/**
 * existingBindingId may point to a live binding or to one that was taken down; null means that the
 * novel never had this skill under this reference.
 */
type Activation = { ok: true; ref: SkillRef; skillId: string; existingBindingId: string | null } | Refusal

interface ActivationInput {
  skillId: string
  /** Null asks for a novel that is yet to be made. */
  projectId: string | null
  /** Styles whose place this one takes. */
  replaceBindingIds?: readonly string[]
}

/** Whether a novel may take on a skill. Writes nothing. */
export function checkSkillActivation(
  connection: Connection,
  { skillId, projectId, replaceBindingIds = [] }: ActivationInput,
): Activation {
  const row = findSkillRow(connection, skillId)
  if (!row) return { ok: false, reason: 'not_found' }
  // Quarantined, not bindable and without a reference all end in the same refusal.
  const ref = row.quarantined_at === null && isBindable(row) ? deriveSkillRef(row) : null
  if (!ref) return { ok: false, reason: 'not_bindable' }
  // Finds tombstones too, so that activation revives the row instead of inserting its id a second
  // time.
  const existing = projectId === null ? undefined : findBinding(connection, projectId, ref)
  const allowed = { ok: true, ref, skillId, existingBindingId: existing?.id ?? null } as const
  // Already followed, so it needs no new room. Without any row the value is undefined, not null,
  // and the check goes on.
  if (existing?.deletedAt === null) return allowed
  const others = projectId === null ? [] : listSkillBindings(connection, projectId)
  // An enabled skill is weighed with 0 new characters, a disabled one with its whole line. Styles
  // about to be replaced are not counted, so a swap need not find room for both.
  const budget = evaluateSkillL1Budget(connection, {
    agent: 'writing',
    candidateChars: row.enabled ? 0 : candidateLineChars(row.name, row.description, row.description_en),
    additionalResidentSkillIds: others
      .filter(({ id }) => !replaceBindingIds.includes(id))
      .flatMap(({ resolvedSkillId }) => resolvedSkillId ?? []),
  })
  if (budget.fits) return allowed
  const { candidateChars, usedChars, budgetChars } = budget
  return { ok: false, reason: 'budget_blocked', blockedBy: 'l1', candidateChars, usedChars, budgetChars }
}

/** Runs in the caller's transaction. */
export function activateSkillForProject(
  connection: Connection,
  input: ActivationInput & { projectId: string },
  env: Env = systemEnv,
): SkillBindingResult {
  const { projectId, skillId, replaceBindingIds = [] } = input
  // Both checks come before the first write, so a refusal leaves the styles to be replaced in
  // place.
  if (!areStyles(connection, input)) return { ok: false, reason: 'not_bindable' }
  const activation = checkSkillActivation(connection, input)
  if (!activation.ok) return activation
  for (const id of replaceBindingIds) tombstoneEntity(connection, 'project_skill_bindings', id, env)
  const { kind, ref } = activation.ref
  const now = env.now()
  const bindingId = activation.existingBindingId
  if (bindingId === null) {
    const binding = { projectId, ref: { kind, ref }, skillId, createdAt: now }
    return { ok: true, bindingId: insertBinding(connection, binding, env) }
  }
  // A binding that is still live keeps its time and its place; only one that was taken down gets
  // the new time.
  restoreBinding(connection, { id: bindingId, skillId, createdAt: now }, env)
  return { ok: true, bindingId }
}

/** Leaves a live one as it is. */
function restoreBinding(
  connection: Connection,
  { id, skillId, createdAt }: { id: string; skillId: string; createdAt: number },
  env: Env,
): void {
  // The condition on deleted_at makes this change nothing on a live row; the outbox then gets no
  // entry for a restore that did not happen.
  const { changes } = statement(
    connection,
    `UPDATE project_skill_bindings SET deleted_at = NULL, created_at = ?, updated_at = ?, resolved_skill_id = ?
     WHERE id = ? AND deleted_at IS NOT NULL`,
  ).run(createdAt, env.now(), skillId, id)
  if (changes) recordEntityRestore(connection, 'project_skill_bindings', id, env)
}

/**
 * The caller must have made sure that no row exists for this novel and reference, not even a
 * tombstone: the id is computed from them and would be the same.
 */
function insertBinding(
  connection: Connection,
  {
    projectId,
    ref,
    skillId,
    createdAt,
  }: { projectId: string; ref: SkillRef; skillId: string; createdAt: number },
  env: Env,
): string {
  const id = projectSkillBindingId(projectId, ref)
  statement(
    connection,
    `INSERT INTO project_skill_bindings (
       id, project_id, skill_ref_kind, skill_ref, resolved_skill_id, created_at, updated_at
     ) VALUES (?, ?, ?, ?, ?, ?, ?)`,
  ).run(id, projectId, ref.kind, ref.ref, skillId, createdAt, env.now())
  recordEntityCreate(connection, 'project_skill_bindings', id, env)
  return id
}

/** A skill has become the author's own: the novels that followed it follow that one, in the same order. */
export function moveBindings(connection: Connection, from: SkillRef, skillId: string, env: Env): void {
  // The rows are read in full before the loop writes to the same table. Bindings that were taken
  // down are not moved, so the new skill does not appear in novels that had let the old one go.
  const bindings = statement(
    connection,
    `SELECT id, project_id AS projectId, created_at AS createdAt FROM project_skill_bindings
     WHERE skill_ref_kind = ? AND skill_ref = ? AND deleted_at IS NULL`,
  ).all(from.kind, from.ref) as { id: string; projectId: string; createdAt: number }[]
  for (const { id, projectId, createdAt } of bindings) {
    tombstoneEntity(connection, 'project_skill_bindings', id, env)
    const ref = { kind: 'user', ref: skillId } as const
    // Another computer may have moved it already.
    const moved = findBinding(connection, projectId, ref)
    // Passing the old createdAt on keeps the skill's place in the novel. If the other binding is
    // already live, it stays as it is, with its own time.
    if (moved) restoreBinding(connection, { id: moved.id, skillId, createdAt }, env)
    else insertBinding(connection, { projectId, ref, skillId, createdAt }, env)
  }
}

/**
 * A style gives way to a style of the same novel, and to nothing else. So does one that was taken down: when it came back, the
 * novel would follow both.
 */
function areStyles(
  connection: Connection,
  { projectId, skillId, replaceBindingIds = [] }: ActivationInput & { projectId: string },
): boolean {
  // Without a replacement the category does not matter; this check concerns swaps only.
  if (!replaceBindingIds.length) return true
  // Only live bindings of this novel are listed, so the id of another novel's binding, or of a
  // tombstone, is not among the styles. The new skill's own binding is left out as well, or
  // activation would take down the row it is about to keep.
  const styles = listSkillBindings(connection, projectId).flatMap(
    ({ id, skillRefKind: kind, skillRef: ref }) => {
      const skill = findSkillOfRef(connection, { kind, ref })
      return skill?.category === 'style' && skill.id !== skillId ? id : []
    },
  )
  // One id that does not qualify refuses the whole request.
  return (
    findSkillRow(connection, skillId)?.category === 'style' &&
    replaceBindingIds.every((id) => styles.includes(id))
  )
}

/** A skill that this device lacks can only be let go by its binding. */
export function deactivateSkillForProject(
  connection: Connection,
  { projectId, bindingId, skillId }: { projectId: string; bindingId?: string; skillId?: string },
  env: Env = systemEnv,
): SkillBindingResult {
  // bindingId decides when both are given. A skillId matches only a binding that resolves on this
  // device, and with neither nothing matches.
  const binding = listSkillBindings(connection, projectId).find(({ id, resolvedSkillId }) =>
    bindingId === undefined ? skillId !== undefined && resolvedSkillId === skillId : id === bindingId,
  )
  // Letting go twice ends here the second time, because the list holds no tombstones.
  if (!binding) return { ok: false, reason: 'not_found' }
  tombstoneEntity(connection, 'project_skill_bindings', binding.id, env)
  return { ok: true, bindingId: binding.id }
}

/**
 * Returns tombstones too, unlike listSkillBindings; callers must look at deletedAt before they
 * take the row for a live binding.
 */
const findBinding = (connection: Connection, projectId: string, { kind, ref }: SkillRef) =>
  statement(
    connection,
    `SELECT id, deleted_at AS deletedAt FROM project_skill_bindings
     WHERE project_id = ? AND skill_ref_kind = ? AND skill_ref = ?`,
  ).get(projectId, kind, ref) as { id: string; deletedAt: number | null } | undefined

/** The skill is gone, or serves others now. Its novels keep their bindings and find it again should it return. */
export const clearResolvedSkillCache = (connection: Connection, skillId: string): void =>
  void statement(
    connection,
    'UPDATE project_skill_bindings SET resolved_skill_id = NULL WHERE resolved_skill_id = ?',
  ).run(skillId)
