// What a skill says, wherever one is read.
export { ReferenceDisclosure } from './reference-disclosure.tsx'
export { SkillMarkdown } from './skill-markdown.tsx'
export { ReferencesHeader, SkillTexts } from './skill-texts.tsx'
export { SKILL_TARGET_KEYS } from './targets.ts'
export { skillSourceKeys, useSkill, useSkills } from './use-skill.ts'
