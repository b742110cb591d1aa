import type { SkillSummary } from '../../../shared/skills/index.ts'
import { quillVane, useRead } from '../../shell/index.ts'

/** How many novels have taken on a skill; undefined where none can, or nobody knows. */
export function useBoundProjectCount({ id, bindable }: SkillSummary): number | undefined {
  const { value } = useRead(
    `novels of a skill:${id}`,
    () => quillVane.countProjectsBoundToSkill({ skillId: id }),
    { shows: ['skills', 'novels'], isEnabled: bindable },
  )
  return bindable ? value?.count : undefined
}
