import type { SkillAgent } from '../../shared/skills/index.ts'
import type { MessageKey } from '../shell/index.ts'

/** Where a skill works. Nearly every one is for novels, so that comes first. */
export const SKILL_TARGET_KEYS: readonly [SkillAgent, MessageKey][] = [
  ['writing', 'settings.skills.targetWriting'],
  ['general', 'settings.skills.targetGeneral'],
]
