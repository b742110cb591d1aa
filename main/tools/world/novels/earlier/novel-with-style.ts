/*
 * Decides whether a novel can begin with the style asked for, and then writes project, style skill
 * and binding in one transaction. The check only reads and returns a refusal as a value, so it can
 * also be called by itself. Creation runs the same check first and writes only when it gives null.
 * From the first write on, a failure has to be thrown, because a returned value would let the
 * transaction keep what was written.
 */
import type { CreateProjectInput, ProjectRecord } from '../../../../../shared/novel/index.ts'
import type { SkillDraft } from '../../../../../shared/skills/index.ts'
import { createProject } from '../../../../novel/index.ts'
import { type Connection, type Env, runInTransaction, systemEnv } from '../../../../runtime/index.ts'
import {
  activateSkillForProject,
  candidateLineChars,
  checkSkillActivation,
  createAgentSkill,
  evaluateSkillCapacity,
  evaluateSkillL1Budget,
  getAgentSkillById,
  listAgentSkills,
} from '../../../../skills/index.ts'

type NewStyle = Pick<SkillDraft, 'name' | 'displayName' | 'description' | 'bodyMarkdown'>

/** A novel begins with one way of writing at most: one that is there, or one that its author has described. */
interface StyleDecision {
  stylePresetSkillId?: string
  newStyleSkill?: NewStyle
}

/**
 * At most one of stylePresetSkillId and createdStyleSkillId is set. When both are null, bindingId
 * is null too.
 */
interface CreatedNovel {
  ok: true
  project: ProjectRecord
  stylePresetSkillId: string | null
  createdStyleSkillId: string | null
  bindingId: string | null
}

interface FullBudget {
  blockedBy: 'l1'
  candidateChars: number
  usedChars: number
  budgetChars: number
}

/**
 * The reason decides which other fields exist, so a caller has to narrow on it before it reads
 * figures or names.
 */
export type StyleRefusal = { ok: false } & (
  | { reason: 'style_channel_conflict'; skillId: string; skillName: string }
  | { reason: 'new_style_catalog_full'; skillName: string; count: number; cap: number }
  | { reason: 'new_style_name_taken'; skillName: string }
  | ({ reason: 'new_style_budget_blocked'; skillName: string } & FullBudget)
  | { reason: 'style_not_found' | 'style_not_a_preset' | 'style_not_bindable'; skillId: string }
  | ({ reason: 'style_budget_blocked'; skillId: string } & FullBudget)
)

/** Why a novel can't begin like that; null when it can. */
export function checkProjectCreationStyle(
  connection: Connection,
  { newStyleSkill, stylePresetSkillId }: StyleDecision,
): StyleRefusal | null {
  // An id of spaces only becomes an empty string and counts as no preset.
  const skillId = stylePresetSkillId?.trim()
  if (!newStyleSkill) return skillId ? refusalOfPreset(connection, skillId) : null
  return skillId
    ? { ok: false, reason: 'style_channel_conflict', skillId, skillName: newStyleSkill.name }
    : refusalOfNewStyle(connection, newStyleSkill)
}

function refusalOfNewStyle(connection: Connection, { name, description }: NewStyle): StyleRefusal | null {
  const skillName = name.trim()
  // Capacity comes first: in a full catalog neither another name nor a shorter description would
  // help.
  const { fits, count, cap } = evaluateSkillCapacity(connection)
  if (!fits) return { ok: false, reason: 'new_style_catalog_full', skillName, count, cap }
  // Skills that are off hold their names too, so the comparison takes in the whole list.
  if (listAgentSkills(connection).some((skill) => skill.name === skillName))
    return { ok: false, reason: 'new_style_name_taken', skillName }
  // Measured on trimmed texts, before any skill exists, so that a draft can be refused without
  // being stored.
  const candidateChars = candidateLineChars(skillName, description.trim())
  const budget = evaluateSkillL1Budget(connection, { agent: 'writing', candidateChars })
  return budget.fits
    ? null
    : { ok: false, reason: 'new_style_budget_blocked', skillName, ...figuresOf(budget) }
}

function refusalOfPreset(connection: Connection, skillId: string): StyleRefusal | null {
  const skill = getAgentSkillById(connection, skillId)
  if (!skill) return { ok: false, reason: 'style_not_found', skillId }
  if (skill.category !== 'style') return { ok: false, reason: 'style_not_a_preset', skillId }
  // The novel does not exist yet, hence no project id: the preset is measured without any novel's
  // own bindings.
  const activation = checkSkillActivation(connection, { skillId, projectId: null })
  if (activation.ok) return null
  // Only a budget refusal comes with figures that can be passed on. Every other reason becomes
  // style_not_bindable.
  return activation.reason === 'budget_blocked'
    ? { ok: false, reason: 'style_budget_blocked', skillId, ...figuresOf(activation) }
    : { ok: false, reason: 'style_not_bindable', skillId }
}

/**
 * Picks the three figures by name, so that ok, reason and other fields of the results it is given
 * do not get into the refusal.
 */
const figuresOf = ({
  candidateChars,
  usedChars,
  budgetChars,
}: Omit<FullBudget, 'blockedBy'>): FullBudget => ({
  blockedBy: 'l1',
  candidateChars,
  usedChars,
  budgetChars,
})

/** Makes the novel together with its way of writing, or neither. */
export function createProjectWithOptionalStyle(
  connection: Connection,
  { stylePresetSkillId, newStyleSkill, ...novel }: CreateProjectInput & StyleDecision,
  env: Env = systemEnv,
): CreatedNovel | StyleRefusal {
  return runInTransaction(connection, () => {
    // Checked inside the transaction, together with the writes that rely on it. Returning here is
    // harmless, since nothing has been written yet.
    const refusal = checkProjectCreationStyle(connection, { stylePresetSkillId, newStyleSkill })
    if (refusal) return refusal
    const project = createProject(connection, novel, env)
    const presetId = stylePresetSkillId?.trim() || null
    const createdId = newStyleSkill ? createStyle(connection, newStyleSkill, env) : null
    // The check has refused calls with both, so this never has to choose between two ids. With
    // neither, skillId is null and the binding step is skipped.
    const skillId = createdId ?? presetId
    const bound = skillId && activateSkillForProject(connection, { projectId: project.id, skillId }, env)
    // Project and perhaps skill are written by now. Throwing takes them back; returning a refusal
    // here would leave a novel without its style.
    if (bound && !bound.ok)
      throw new Error(
        `Style skill "${skillId}" could not be bound (${bound.reason}); the novel was not created.`,
      )
    return {
      ok: true,
      project,
      stylePresetSkillId: presetId,
      createdStyleSkillId: createdId,
      bindingId: bound ? bound.bindingId : null,
    }
  })
}

/** Off for all other novels, whatever else was asked for. */
const createStyle = (
  connection: Connection,
  { name, displayName, description, bodyMarkdown }: NewStyle,
  env: Env,
): string =>
  createAgentSkill(
    connection,
    {
      name,
      displayName,
      description,
      bodyMarkdown,
      targetAgents: ['writing'],
      enabled: false,
      category: 'style',
      containsUserProse: true,
    },
    {},
    env,
  ).id
