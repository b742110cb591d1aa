import type { ChangedField } from '../../../../shared/assistant/index.ts'
import type { SkillLocale, SkillSummary } from '../../../../shared/skills/index.ts'
import { DocumentError } from '../../../assistant/calls/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import {
  activateSkillForProject,
  checkSkillActivation,
  deactivateSkillForProject,
  findNameOfCopy,
  findSkillOfRef,
  getAgentSkillById,
  listBindableStylePresets,
  listSkillBindings,
} from '../../../skills/index.ts'

// Which skills a novel has taken on, beside those that are on everywhere.

export interface NovelSkill extends Pick<SkillSummary, 'name' | 'displayName'> {
  bindingId: string
  /** Null while this device has no such skill, or the marketplace has taken it down. */
  skillId: string | null
}

/** What can't be used here is called as in the novel's settings. */
export function listNovelSkills(
  connection: Connection,
  projectId: string,
  locale?: SkillLocale,
): NovelSkill[] {
  const skills = listSkillBindings(connection, projectId).map(
    ({ id: bindingId, skillRefKind: kind, skillRef: ref, resolvedSkillId: skillId }) => {
      const known = findSkillOfRef(connection, { kind, ref })
      const skill = known && getAgentSkillById(connection, known.id, locale)
      const name = skill?.name ?? findNameOfCopy(connection, ref) ?? ref
      return { ref, bindingId, skillId, name, displayName: skill?.displayName ?? null }
    },
  )
  // Its author may have written another one of that name since.
  const isUnclear = ({ skillId, name }: NovelSkill) =>
    skillId === null && skills.filter((skill) => skill.name === name).length > 1
  return skills.map(({ ref, ...skill }) => (isUnclear(skill) ? { ...skill, name: ref } : skill))
}

const namesOf = (skills: readonly Pick<NovelSkill, 'name' | 'displayName'>[]): string =>
  skills.map(({ name, displayName }) => displayName ?? name).join(' · ') || '—'

export function changedSkills(
  connection: Connection,
  projectId: string,
  change: { add?: SkillSummary; remove?: NovelSkill },
  locale: SkillLocale,
): ChangedField {
  const before = listNovelSkills(connection, projectId, locale)
  const kept = before.filter(
    ({ bindingId, skillId }) => bindingId !== change.remove?.bindingId && skillId !== change.add?.id,
  )
  return {
    field: 'skills',
    before: namesOf(before),
    after: namesOf([...kept, ...(change.add ? [change.add] : [])]),
  }
}

/** Refuses what a novel can't take on, before its author is asked. */
export function assertCanTakeOn(
  connection: Connection,
  input: Parameters<typeof checkSkillActivation>[1],
): void {
  const activation = checkSkillActivation(connection, input)
  if (!activation.ok) throw notTakenOn(activation.reason)
}

export function takeOnSkill(connection: Connection, projectId: string, skillId: string): void {
  const taken = activateSkillForProject(connection, { projectId, skillId })
  if (!taken.ok) throw notTakenOn(taken.reason)
}

const notTakenOn = (reason: string) =>
  new DocumentError('SKILL_UNAVAILABLE', `This Skill cannot be enabled: ${reason}.`)

/** The requests of a turn hold the ways of writing that there were when it began. */
export function tellToLoad(connection: Connection, skillId: string | undefined): { next?: string } {
  const skill = skillId && getAgentSkillById(connection, skillId)
  return skill
    ? { next: `Before you write on, load what holds from now on, with read_skill: ${skill.name}` }
    : {}
}

export function letGoOfSkill(connection: Connection, projectId: string, bindingId: string): void {
  if (!deactivateSkillForProject(connection, { projectId, bindingId }).ok)
    throw new DocumentError('SKILL_UNAVAILABLE', 'The current Skill binding was not found.')
}

/** The way of writing that a new novel begins with, by its name. */
export function requireStyle(
  connection: Connection,
  name: string,
  locale: SkillLocale,
): { id: string; name: string } {
  const styles = listBindableStylePresets(connection, locale)
  const style = styles.find((known) => known.name === name)
  if (!style)
    throw new DocumentError(
      'STYLE_UNAVAILABLE',
      `There is no style "${name}", and the novel was NOT created. Styles: ${styles.map((known) => known.name).join(', ')}.`,
    )
  assertStyleFits(connection, style.id)
  return { id: style.id, name: style.displayName ?? style.name }
}

/** Whether a new novel can begin with it, beside all skills that are on everywhere. */
export function assertStyleFits(connection: Connection, skillId: string): void {
  const activation = checkSkillActivation(connection, { skillId, projectId: null })
  if (activation.ok) return
  throw new DocumentError(
    'STYLE_UNAVAILABLE',
    activation.reason === 'budget_blocked'
      ? `The resident skill budget is full (${activation.usedChars}/${activation.budgetChars} chars used, this style needs ${activation.candidateChars}), so the novel was NOT created. Retry without style, then ask the author to disable a skill in Settings before binding a style.`
      : 'This style can no longer be bound to a novel, so the novel was NOT created. Retry without style, or with another one.',
  )
}
