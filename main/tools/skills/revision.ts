import type { SkillDetail } from '../../../shared/skills/index.ts'
import { digestOf } from '../../assistant/calls/index.ts'

/**
 * Another one after any change of a text of the skill, whatever was switched on or off. What stands behind the dot changes
 * with its references alone.
 */
export const skillRevision = ({ textHash, references }: Pick<SkillDetail, 'textHash' | 'references'>) =>
  `${textHash.slice(0, 16)}.${digestOf(references).slice(0, 16)}`
