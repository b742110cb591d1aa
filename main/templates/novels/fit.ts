import {
  listNovelFaults,
  type ResolvedStructure,
  type ResolvedTemplate,
  resolveTemplate,
  type TemplateContent,
  TemplateError,
  TemplateFaultsError,
  type TemplateSelections,
  type TemplateSkill,
  type TemplateValues,
} from '../../../shared/templates/index.ts'
import { refusal } from '../../ipc/index.ts'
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
  requireFit(connection, resolved.structure)
  return resolved
}

/** Throws everything that stands in the way of such a novel. */
export function requireFit(connection: Connection, structure: ResolvedStructure): void {
  const faults = [
    ...listNovelFaults(structure),
    ...listSkillFaults(connection, structure.skillsTemplate ?? []),
  ]
  if (faults.length) throw new TemplateFaultsError(faults)
}

/** The page has looked for faults before. What it gets here is one that has come up since. */
export function unlessUnfit<T>(run: () => T): T {
  try {
    return run()
  } catch (error) {
    const [fault] = error instanceof TemplateFaultsError ? error.faults : [error]
    if (!(fault instanceof TemplateError)) throw error
    const { code, values, message } = fault
    throw refusal('template_unfit', message, { ...values, fault: code })
  }
}

/** Why a new novel could not take on these, as far as the other skills of this computer stand in their way. */
export function listSkillFaults(connection: Connection, skills: readonly TemplateSkill[]): TemplateError[] {
  const nameOf = ({ name, displayName }: TemplateSkill) => displayName || name
  const missing = skills.filter(({ skillId }) => {
    const activation = skillId ? checkSkillActivation(connection, { skillId, projectId: null }) : undefined
    // Whether there is room for all of them is said below.
    return activation?.ok === false && activation.reason !== 'budget_blocked'
  })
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
