import type { ChangedField } from '../../../../shared/assistant/index.ts'
import type { SkillLocale, SkillSummary } from '../../../../shared/skills/index.ts'
import { DocumentError } from '../../../assistant/calls/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import {
  activateSkillForProject,
  deactivateSkillForProject,
  getAgentSkillById,
  listBindableStylePresets,
  listBoundSkillRowIds,
} from '../../../skills/index.ts'

// Which skills a novel has taken on, beside those that are on everywhere.

export const listNovelSkills = (
  connection: Connection,
  projectId: string,
  locale?: SkillLocale,
): SkillSummary[] =>
  listBoundSkillRowIds(connection, projectId).flatMap((id) => getAgentSkillById(connection, id, locale) ?? [])

const namesOf = (skills: readonly Pick<SkillSummary, 'name' | 'displayName'>[]): string =>
  skills.map(({ name, displayName }) => displayName ?? name).join(' · ') || '—'

export function changedSkills(
  connection: Connection,
  projectId: string,
  change: { add?: SkillSummary; remove?: SkillSummary },
  locale: SkillLocale,
): ChangedField {
  const before = listNovelSkills(connection, projectId, locale)
  const kept = before.filter(({ id }) => id !== change.remove?.id && id !== change.add?.id)
  return {
    field: 'skills',
    before: namesOf(before),
    after: namesOf([...kept, ...(change.add ? [change.add] : [])]),
  }
}

export function takeOnSkill(connection: Connection, projectId: string, skillId: string): void {
  const taken = activateSkillForProject(connection, { projectId, skillId })
  if (!taken.ok)
    throw new DocumentError('SKILL_UNAVAILABLE', `This Skill cannot be enabled: ${taken.reason}.`)
}

export function letGoOfSkill(connection: Connection, projectId: string, skillId: string): void {
  if (!deactivateSkillForProject(connection, { projectId, skillId }).ok)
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
  if (style) return { id: style.id, name: style.displayName ?? style.name }
  throw new DocumentError(
    'STYLE_UNAVAILABLE',
    `There is no style "${name}", and the novel was not created. Styles: ${styles.map((known) => known.name).join(', ')}.`,
  )
}
