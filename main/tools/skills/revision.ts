import type { SkillDetail } from '../../../shared/skills/index.ts'

/** Another one after any change of a text of the skill, whatever was switched on or off. */
export const skillRevision = ({ textHash }: Pick<SkillDetail, 'textHash'>): string => textHash.slice(0, 16)
