/*
 * Creates, changes and deletes the rows of `agent_skills`, each inside one transaction, so that a
 * refusal thrown halfway leaves nothing behind. The checks come first: texts, name, triggers and
 * the room that an enabled skill takes up. Then the row is written, followed by what hangs on it:
 * the single enabled skill per name, the references, the cache of resolved skills and the recorded
 * content. Creating and updating end in `announce`, which notes the change and reads the skill
 * again, so callers get what is stored and not what they sent. `removeSkillRow` and `finish` open
 * no transaction of their own.
 */
import {
  isReservedSkillName,
  isSkillSlug,
  type SkillAgent,
  type SkillChange,
  type SkillDetail,
  type SkillDraft,
} from '../../../shared/skills/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import {
  type Connection,
  type Env,
  noteChange,
  runInTransaction,
  statement,
  systemEnv,
} from '../../runtime/index.ts'
import { tombstoneEntity } from '../../sync/outbox/index.ts'
import { clearResolvedSkillCache } from '../bindings/bindings.ts'
import { assertSkillL1BudgetForAuthorUi, candidateLineChars } from '../bindings/budget.ts'
import { recordUserSkillContent, REFERENCE_COPIES, tombstoneUserSkillContent } from '../copies/record-copy.ts'
import { isUserSkillArriving } from '../copies/sync-status.ts'
import {
  assertNameSlotNotLockedByProtected,
  assertSkillCapacity,
  deriveActivation,
  enforceSingleEnabledPerName,
  normalizeSkillDescriptionLenient,
  normalizeTargets,
  refuse,
  requireSkillBody,
  requireSkillDescription,
} from '../store/checks.ts'
import { getAgentSkillById } from '../store/read-skills.ts'
import { deleteSkillReferences, replaceSkillReferences } from '../store/references.ts'
import { agentsOf, findSkillRow, type SkillRow } from '../store/skill-rows.ts'

// What authors and their assistant write. Each write is kept whole or not at all.

/** With an id that exists already, this is the same request again, and answers with what it has made. */
export function createAgentSkill(
  connection: Connection,
  draft: SkillDraft,
  { id = systemEnv.uuid() }: { id?: string } = {},
  env: Env = systemEnv,
): SkillDetail {
  return runInTransaction(connection, () => {
    const made = getAgentSkillById(connection, id)
    if (made) return made
    const name = draft.name.trim()
    // Comes back falsy when no target is left, which is refused further down.
    const targets = normalizeTargets(draft.targetAgents)
    const { canAutoTrigger = true, canCommand = false, enabled = true } = draft
    if (!isSkillSlug(name)) throw invalid('Skill name must be a lowercase slug.')
    if (isReservedSkillName(name))
      throw refuse(
        'VALIDATION_FAILED',
        `「${name}」是保留名称，已被内置命令占用，不能用作技能名。`,
        'name_reserved',
        { name },
      )
    if (!targets) throw invalid('Skill must target at least one agent.')
    const description = requireSkillDescription(draft.description)
    const body = requireSkillBody(draft.bodyMarkdown)
    if (!canAutoTrigger && !canCommand)
      throw refuse(
        'VALIDATION_FAILED',
        '技能至少要允许一种触发方式：AI 自动触发，或作为斜杠命令调用。',
        'no_trigger',
      )
    // Asked before the insert, so the new skill is not among those counted. A repeated request has
    // returned by now and is not refused for lack of capacity.
    assertSkillCapacity(connection)
    // A skill that starts switched off takes neither the name nor room in the budget. Both are
    // asked when an update switches it on.
    if (enabled) {
      assertNameSlotNotLockedByProtected(connection, id, name)
      if (canAutoTrigger) assertRoom(connection, draft.targetAgents, { id, name, description })
    }
    // `default_enabled` and `enabled` start with the same value. Later updates here touch only
    // `enabled`.
    statement(
      connection,
      `INSERT INTO agent_skills (
         id, name, display_name, description, body_markdown, target_agents, default_enabled, enabled, source,
         activation, can_auto_trigger, can_command, category, contains_user_prose
       ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, 'user', ?, ?, ?, ?, ?)`,
    ).run(
      id,
      name,
      shownName(draft.displayName),
      description,
      body,
      targets,
      Number(enabled),
      Number(enabled),
      deriveActivation(canAutoTrigger),
      Number(canAutoTrigger),
      Number(canCommand),
      draft.category?.trim() || null,
      Number(draft.containsUserProse ?? false),
    )
    // Needs the row to be there already, so it follows the insert. The same order holds in the
    // update.
    if (enabled) enforceSingleEnabledPerName(connection, id, name)
    if (draft.references) replaceSkillReferences(connection, id, draft.references, env)
    return finish(connection, id, env)
  })
}

/** Each source allows its own changes. The texts of an author's skill are one for all languages from then on. */
export function updateAgentSkill(
  connection: Connection,
  change: SkillChange,
  env: Env = systemEnv,
): SkillDetail {
  return runInTransaction(connection, () => {
    const { id, enabled, targetAgents, references, locale } = change
    const row = requireRow(connection, id)
    // Asks whether a field was given, not whether it holds anything: an empty list of references
    // counts as new texts and removes those there are.
    const hasNewTexts =
      change.description !== undefined || change.bodyMarkdown !== undefined || references !== undefined
    // Goes before the conflict check, so a change that this source never allows is refused as
    // such, whatever hash came with it.
    assertAllowed(row, change, hasNewTexts)
    // Read in the author's language, since the fields that the change leaves out are filled from
    // here. It cannot be missing: `requireRow` has found the row in the same transaction.
    const stored = getAgentSkillById(connection, id, locale)!
    // Whether the change belongs to the recorded content. Switching a skill on or off alone does
    // not: `{ id, enabled: false }` skips both the check for arriving content and the recording
    // below.
    const travels =
      hasNewTexts ||
      targetAgents !== undefined ||
      change.displayName !== undefined ||
      change.containsUserProse !== undefined
    // Nobody has seen what is on its way: this would go over it.
    const isArriving = travels && isUserSkillArriving(connection, id)
    // A caller that sends no hash is not compared. The refusal carries the stored skill, so that
    // the caller can show what is there now.
    if (isArriving || (change.textHash !== undefined && change.textHash !== stored.textHash))
      throw refuse('CONFLICT', '这个技能在别处改过了。', 'text_changed', { skill: stored })

    const description = requireSkillDescription(change.description ?? stored.description)
    // `agentsOf` drops names that are not in `SKILL_AGENTS`, so a stored row can also end up with
    // no agent and be refused.
    const agents = targetAgents ?? agentsOf(row)
    if (!agents.length) throw invalid('Skill must target at least one agent.')
    if (enabled) assertNameSlotNotLockedByProtected(connection, id, row.name)
    // The comparison binds tighter than `??`: the wish of the change counts, and without one the
    // stored 0 or 1.
    const isOn = enabled ?? row.enabled === 1
    if (isOn && row.can_auto_trigger === 1) {
      // Only agents that the skill begins to serve are measured. If it is on for one agent and the
      // change names that one and a second, just the second is checked; if it was off, all of its
      // agents are.
      const isNew = (agent: SkillAgent) => row.enabled === 0 || !agentsOf(row).includes(agent)
      // New texts clear the English ones below, so the old English description no longer takes up
      // room.
      const english = hasNewTexts ? null : row.description_en
      assertRoom(connection, agents.filter(isNew), { id, name: row.name, description, english })
    }

    // The keys are column names and go into the SQL as they are; a condition that fails spreads
    // nothing. Clearing `display_name_en` also matters for a built-in skill: `displayNameOf` takes
    // the shipped name only while that column is filled, so the author's new name would otherwise
    // stay hidden.
    const columns: Partial<Record<keyof SkillRow, string | number | null>> = {
      ...(targetAgents && { target_agents: normalizeTargets(targetAgents) }),
      ...(enabled !== undefined && { enabled: Number(enabled) }),
      ...(change.displayName !== undefined && {
        display_name: shownName(change.displayName),
        display_name_en: null,
      }),
      ...(change.containsUserProse !== undefined && {
        contains_user_prose: Number(change.containsUserProse),
      }),
      ...(hasNewTexts && {
        description,
        description_en: null,
        body_markdown: requireSkillBody(change.bodyMarkdown ?? stored.bodyMarkdown),
        body_markdown_en: null,
      }),
    }
    const changes = Object.keys(columns).map((column) => `${column} = @${column}`)
    // A change with nothing but an id, a locale or a hash leaves no columns, and an UPDATE with an
    // empty SET would not parse.
    if (changes.length) {
      const sql = `UPDATE agent_skills SET ${changes.join(', ')} WHERE id = @id`
      statement(connection, sql).run({ ...columns, id })
    }
    if (enabled) enforceSingleEnabledPerName(connection, id, row.name)
    // Without new ones, those that the author has seen.
    const removed = hasNewTexts
      ? replaceSkillReferences(connection, id, references ?? stored.references, env)
      : []
    if (targetAgents) clearResolvedSkillCache(connection, id)
    if (travels) recordUserSkillContent(connection, id, env)
    // The ids of reference copies that the replacement dropped. Only the author's own skills get
    // here with any, as `assertAllowed` refuses new texts for the others.
    for (const copyId of removed) tombstoneEntity(connection, REFERENCE_COPIES, copyId, env)
    return announce(connection, id, locale)
  })
}

/**
 * Protection is asked first and stops even switching off. Any other skill can be switched and
 * renamed, whatever its source, while agents and texts can be changed only on the author's own.
 */
function assertAllowed(row: SkillRow, change: SkillChange, hasNewTexts: boolean): void {
  if (row.protected === 1) throw refuseProtected()
  if (change.targetAgents && row.source !== 'user')
    throw refuse('CONFLICT', '只有自己的技能可以修改适用范围。', 'not_own')
  if (!hasNewTexts || row.source === 'user') return
  throw row.source === 'marketplace'
    ? refuse('CONFLICT', '市场技能正文不可编辑，请先复制为我的技能。', 'marketplace_text')
    : refuse('CONFLICT', '内置技能不可编辑。', 'built_in_text')
}

const refuseProtected = () => refuse('CONFLICT', '受保护的技能不可修改。', 'protected')

/** Novels that have taken it on keep their bindings, which lead nowhere until a skill of that identity is there again. */
export function deleteAgentSkill(
  connection: Connection,
  id: string,
  env: Env = systemEnv,
): { deleted: true } {
  runInTransaction(connection, () => {
    const row = requireRow(connection, id)
    if (row.protected === 1) throw refuseProtected()
    if (row.source === 'built_in') throw new AppIpcError('CONFLICT', 'Built-in skills cannot be deleted.')
    // Only the author's own skill leaves a tombstone. One from the marketplace just loses its row.
    if (row.source === 'user') tombstoneUserSkillContent(connection, id, env)
    removeSkillRow(connection, id)
  })
  return { deleted: true }
}

/**
 * Asks neither for source nor protection; that is up to the caller. `makeOwn` relies on this to
 * take a row out and put it back under another id.
 */
export function removeSkillRow(connection: Connection, id: string): void {
  deleteSkillReferences(connection, id)
  clearResolvedSkillCache(connection, id)
  statement(connection, 'DELETE FROM agent_skills WHERE id = ?').run(id)
  noteChange(connection, null, 'skills')
}

/**
 * Gives the raw row, because the checks need `protected`, `source` and the English columns as they
 * are stored.
 */
export function requireRow(connection: Connection, id: string): SkillRow {
  const row = findSkillRow(connection, id)
  if (!row) throw new AppIpcError('NOT_FOUND', 'Skill not found.')
  return row
}

/** What is on tells of itself in every request of the assistants that it serves. */
function assertRoom(
  connection: Connection,
  agents: readonly SkillAgent[],
  skill: { id: string; name: string; description: string; english?: string | null },
): void {
  // The length is the same for each agent, so it is worked out once. The skill itself is left out
  // of what is already in use, or its old line would count beside the new one. With no agents
  // nothing is checked.
  const candidateChars = candidateLineChars(skill.name, skill.description, skill.english)
  for (const agent of agents)
    assertSkillL1BudgetForAuthorUi(connection, { agent, candidateChars, excludeSkillId: skill.id })
}

/**
 * For a skill that is new as a whole, from `createAgentSkill` or `makeOwn`. An update calls the
 * two halves itself, as it does not always record and answers in the author's language.
 */
export function finish(connection: Connection, id: string, env: Env): SkillDetail {
  recordUserSkillContent(connection, id, env)
  return announce(connection, id)
}

function announce(connection: Connection, id: string, locale?: SkillChange['locale']): SkillDetail {
  noteChange(connection, null, 'skills')
  const skill = getAgentSkillById(connection, id, locale)
  if (!skill) throw new AppIpcError('NOT_FOUND', 'Skill not found.')
  return skill
}

/**
 * No name, or one of which nothing is left, is stored as NULL and not as an empty string.
 */
const shownName = (name: string | undefined): string | null =>
  normalizeSkillDescriptionLenient(name ?? '') || null

const invalid = (message: string) => new AppIpcError('VALIDATION_FAILED', message)
