import {
  listNovelFaults,
  type ResolvedTemplate,
  resolveTemplate,
  type TemplateContent,
  TemplateError,
  TemplateFaultsError,
  type TemplateSelections,
  type TemplateSkill,
  type TemplateValues,
} from '../../../shared/templates/index.ts'
import type { Connection } from '../../runtime/index.ts'
import {
  candidateLineChars,
  checkSkillActivation,
  evaluateSkillCapacity,
  evaluateSkillL1Budget,
} from '../../skills/index.ts'

/** The template as a novel would get it, or everything that stands in the way. */
export function fitTemplate(
  connection: Connection,
  { structure, sections }: Pick<TemplateContent, 'structure' | 'sections'>,
  values: TemplateValues,
  selections: TemplateSelections,
): ResolvedTemplate {
  if (!structure) throw new TemplateFaultsError([new TemplateError('noStructure')])
  const resolved = resolveTemplate(structure, sections, values, selections)
  const faults = [
    ...listNovelFaults(resolved.structure),
    ...listSkillFaults(connection, resolved.structure.skillsTemplate ?? []),
  ]
  if (faults.length) throw new TemplateFaultsError(faults)
  return resolved
}

/** Why a new novel could not take on these, as far as the other skills of this computer stand in their way. */
export function listSkillFaults(connection: Connection, skills: readonly TemplateSkill[]): TemplateError[] {
  const nameOf = ({ name, displayName }: TemplateSkill) => displayName || name
  const isThere = ({ skillId }: TemplateSkill) =>
    !skillId || checkSkillActivation(connection, { skillId, projectId: null }).ok
  const missing = skills.filter((skill) => !isThere(skill))
  if (missing.length)
    return missing.map((skill) => new TemplateError('skillMissing', { name: nameOf(skill) }))

  const fresh = skills.filter(({ skillId }) => !skillId)
  const { count, cap } = evaluateSkillCapacity(connection)
  if (count + fresh.length > cap) return [new TemplateError('skillsFull', { count: fresh.length })]
  const lengths = fresh.map(({ name, description = '' }) => candidateLineChars(name, description))
  const { fits } = evaluateSkillL1Budget(connection, {
    agent: 'writing',
    candidateChars: lengths.reduce((sum, length) => sum + length, 0),
    additionalResidentSkillIds: skills.flatMap(({ skillId }) => skillId || []),
  })
  return fits ? [] : [new TemplateError('skillsTooLong', { name: skills.map(nameOf).join(', ') })]
}
