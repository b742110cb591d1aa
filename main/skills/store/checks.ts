import type { RefusalReason } from '../../../shared/requests/index.ts'
import {
  countCharacters,
  MAX_SKILLS,
  SKILL_AGENTS,
  SKILL_BODY_MAX_CHARS,
  SKILL_DESCRIPTION_MAX_CHARS,
  type SkillAgent,
} from '../../../shared/skills/index.ts'
import { AppIpcError, AuthorIpcError } from '../../ipc/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'

/** The trimmed text, which may be empty. */
export function assertSkillDescriptionStrict(value: string): string {
  const description = value.trim()
  if (/[\r\n]/.test(description))
    throw new AppIpcError('VALIDATION_FAILED', 'Skill description must be a single line (no line breaks).')
  if (countCharacters(description) > SKILL_DESCRIPTION_MAX_CHARS)
    throw new AppIpcError('VALIDATION_FAILED', 'Skill description must be at most 400 characters.')
  return description
}

export function requireSkillDescription(value: string): string {
  const description = assertSkillDescriptionStrict(value)
  if (!description) throw new AppIpcError('VALIDATION_FAILED', 'Skill description is required.')
  return description
}

export function requireSkillBody(value: string): string {
  const body = value.trim()
  if (!body) throw new AppIpcError('VALIDATION_FAILED', 'Skill content is required.')
  if (countCharacters(body) > SKILL_BODY_MAX_CHARS)
    throw new AppIpcError('VALIDATION_FAILED', 'Skill content must be at most 24000 characters.')
  return body
}

/** Makes one line of any text, for texts that nobody can be asked to correct, and for names. */
export const normalizeSkillDescriptionLenient = (value: string): string => value.replace(/\s+/g, ' ').trim()

export const normalizeTargets = (agents: readonly SkillAgent[]): string =>
  SKILL_AGENTS.filter((agent) => agents.includes(agent)).join(',')

/** Says less than the two flags do, and is kept for earlier versions. */
export const deriveActivation = (canAutoTrigger: boolean): 'auto' | 'command' =>
  canAutoTrigger ? 'auto' : 'command'

/** What is always on shares its name with no other skill that is on. */
export function assertNameSlotNotLockedByProtected(connection: Connection, id: string, name: string): void {
  const locked = statement(
    connection,
    'SELECT 1 FROM agent_skills WHERE name = ? AND id <> ? AND enabled = 1 AND protected = 1',
  ).get(name, id)
  if (locked) throw refuse('CONFLICT', '该名称由始终开启的内置技能占用，无法启用同名技能。', 'name_always_on')
}

/** A refusal that pages put into the author's language by its reason. */
export const refuse = (
  code: string,
  message: string,
  reason: RefusalReason,
  values?: Record<string, unknown>,
) => new AuthorIpcError(code, message, { reason, ...values })

export const enforceSingleEnabledPerName = (connection: Connection, id: string, name: string): void =>
  void statement(
    connection,
    'UPDATE agent_skills SET enabled = 0 WHERE name = ? AND id <> ? AND enabled = 1',
  ).run(name, id)

export function evaluateSkillCapacity(connection: Connection): { fits: boolean; count: number; cap: number } {
  const count = statement(connection, 'SELECT count(*) FROM agent_skills').pluck().get() as number
  return { fits: count < MAX_SKILLS, count, cap: MAX_SKILLS }
}

export function assertSkillCapacity(connection: Connection): void {
  const { fits, count, cap } = evaluateSkillCapacity(connection)
  if (!fits)
    throw refuse('CONFLICT', `技能已满（${count}/${cap}），请先删除一个。`, 'catalogue_full', { count, cap })
}
