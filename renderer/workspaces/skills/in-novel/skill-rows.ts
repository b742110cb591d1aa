import type { SkillBindingView, SkillSummary } from '../../../../shared/skills/index.ts'

/** A skill as one novel sees it, or what the novel has taken on and this device does not have. */
export interface NovelSkillRow {
  key: string
  skill: SkillSummary | null
  binding: SkillBindingView | null
  label: string
}

export interface NovelSkillGroups {
  /** What the novel has taken on. */
  project: NovelSkillRow[]
  available: NovelSkillRow[]
  /** On in every novel. */
  global: NovelSkillRow[]
  /** Started by their authors alone. */
  command: NovelSkillRow[]
}

export const isStyle = ({ skill }: NovelSkillRow): boolean => skill?.category === 'style'

/** Which skills the assistant of a novel can use, by how they come to it. */
export function groupNovelSkills(
  skills: readonly SkillSummary[],
  bindings: readonly SkillBindingView[],
): NovelSkillGroups {
  const groups: NovelSkillGroups = { project: [], available: [], global: [], command: [] }
  const bound = new Map(bindings.map((binding) => [binding.skill?.id, binding]))
  /** Of one name the first skill answers to the slash, and before all others one that the novel has taken on. */
  const isStarted = ({ id, name }: SkillSummary) => {
    const named = skills.filter((skill) => skill.name === name && skill.canCommand && isUsable(skill))
    return (named.find((skill) => bound.has(skill.id)) ?? named[0])?.id === id
  }
  for (const skill of skills) {
    const binding = bound.get(skill.id) ?? null
    const group = groupOf(skill, binding !== null)
    if (group === 'command' && !isStarted(skill)) continue
    const label = skill.displayName || skill.name
    if (group) groups[group].push({ key: skill.id, skill, binding, label })
  }
  for (const binding of bindings) {
    if (binding.skill) continue
    // No novel can use what the marketplace has taken down, but its author knows it by its name.
    const skill = skills.find((one) => one.quarantined && String(one.marketplaceId) === binding.skillRef)
    const label = skill?.displayName || skill?.name || binding.missingName || binding.skillRef
    groups.project.push({ key: binding.id, skill: skill ?? null, binding, label })
  }
  return { ...groups, project: stylesFirst(groups.project), available: stylesFirst(groups.available) }
}

const isUsable = ({ targetAgents, quarantined }: SkillSummary): boolean =>
  targetAgents.includes('writing') && !quarantined

function groupOf(skill: SkillSummary, isBound: boolean): keyof NovelSkillGroups | undefined {
  if (!isUsable(skill)) return undefined
  if (!skill.canAutoTrigger) return 'command'
  // That a style is on everywhere only tells the assistant of it: a novel that is to follow it takes it on.
  if (skill.enabled && skill.category !== 'style') return 'global'
  if (isBound) return 'project'
  return skill.bindable ? 'available' : undefined
}

const stylesFirst = (rows: NovelSkillRow[]): NovelSkillRow[] => [
  ...rows.filter(isStyle),
  ...rows.filter((row) => !isStyle(row)),
]
