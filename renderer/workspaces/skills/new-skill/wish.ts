import type { SkillAgent } from '../../../../shared/skills/index.ts'
import { dropUnsaved, keepUnsaved, readUnsaved } from '../../../shell/index.ts'
import { NEW_SKILL_KEY } from './use-new-skill.ts'

// What the assistant is to write a skill from.

export const WISH_KEY = 'quillVane_skillWish'
export const NO_WISH = { text: '', targets: ['writing'] as SkillAgent[] }

interface EarlierForm {
  changes?: { wish?: string; targets?: SkillAgent[] }
  before: object
}

/** Earlier versions kept the wish among the words of a skill that its author writes. */
export function takeOutEarlierWish(): void {
  const kept = readUnsaved(NEW_SKILL_KEY)?.value as EarlierForm | undefined
  if (!kept?.changes?.wish || readUnsaved(WISH_KEY)) return
  const { wish: text, ...changes } = kept.changes
  const { targets = NO_WISH.targets, ...words } = changes
  keepUnsaved(WISH_KEY, { changes: { text, targets }, before: NO_WISH })
  if (Object.keys(words).length > 0) keepUnsaved(NEW_SKILL_KEY, { ...kept, changes })
  else dropUnsaved(NEW_SKILL_KEY)
}
