/** Counted in Unicode characters, like the body. */
export const SKILL_DESCRIPTION_MAX_CHARS = 400
export const SKILL_BODY_MAX_CHARS = 24_000
export const REFERENCE_DESCRIPTION_MAX_CHARS = 800
export const MAX_SKILL_REFERENCES = 20
/** Of every source together, those that ship with the program included. */
export const MAX_SKILLS = 120
/** What the skills of one assistant may say of themselves in each of its requests. */
export const SKILL_L1_BUDGET_CHARS = 8000

/** Of a skill and of its references. */
export const SKILL_NAME_MAX_CHARS = 63
const SLUG = /^[a-z0-9][a-z0-9-]+$/
export const isSkillSlug = (name: string): boolean => name.length <= SKILL_NAME_MAX_CHARS && SLUG.test(name)

/** Commands of the program itself, and those whose skills it looks for by name. */
const RESERVED = new Set([
  'compact',
  'create-novel',
  'create-novel-from-template',
  'create-skill',
  'deconstruct',
  'extract-template',
])
export const isReservedSkillName = (name: string): boolean => RESERVED.has(name)

export const countCharacters = (text: string): number => Array.from(text).length

/** How a skill is told to the assistant, which decides by it whether to load the rest. */
export const skillLine = (name: string, description: string): string => `- ${name}: ${description}`
