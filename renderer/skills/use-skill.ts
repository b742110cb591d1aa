import type { SkillDetail, SkillSource, SkillSummary } from '../../shared/skills/index.ts'
import { type MessageKey, quillVane, type Read, useRead, useTranslation } from '../shell/index.ts'

/** Of every source, without their texts. */
export function useSkills(): Read<SkillSummary[]> {
  const { lang: locale } = useTranslation()
  return useRead(`skills:${locale}`, () => quillVane.listAgentSkills({ locale }), { shows: ['skills'] })
}

/** A skill with its texts, in the author's language where there is one; null when it is gone. */
export function useSkill(id: string): Read<SkillDetail | null> {
  const { lang: locale } = useTranslation()
  return useRead(`skill:${id}:${locale}`, () => quillVane.getAgentSkill({ id, locale }), {
    shows: ['skills'],
  })
}

export const skillSourceKeys: Record<SkillSource, MessageKey> = {
  built_in: 'settings.skills.sourceBuiltIn',
  marketplace: 'settings.skills.sourceMarketplace',
  user: 'settings.skills.sourceUser',
}
