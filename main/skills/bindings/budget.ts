import {
  countCharacters,
  SKILL_L1_BUDGET_CHARS,
  type SkillAgent,
  skillLine,
} from '../../../shared/skills/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { refuse } from '../store/checks.ts'
import { isFor, listSkillRows } from '../store/skill-rows.ts'

// Each request tells the assistant of all its skills, so what they say of themselves has a limit together.

interface BudgetInput {
  agent: SkillAgent
  candidateChars: number
  /** For a skill that is counted already. */
  excludeSkillId?: string
  /** Those that a novel has taken on, whether they are on or not. */
  additionalResidentSkillIds?: readonly string[]
}

export interface SkillBudget {
  fits: boolean
  candidateChars: number
  usedChars: number
  budgetChars: number
  entries: { skillId: string; name: string; lineChars: number }[]
  blockedBy: 'l1' | null
}

/** Of its two languages the longer one: the author may change theirs. */
export const candidateLineChars = (name: string, description: string, english?: string | null): number =>
  Math.max(...[description, english || description].map((text) => countCharacters(skillLine(name, text))))

export function evaluateSkillL1Budget(connection: Connection, input: BudgetInput): SkillBudget {
  const { agent, candidateChars, excludeSkillId, additionalResidentSkillIds = [] } = input
  const entries = listSkillRows(connection)
    .filter((row) => row.quarantined_at === null && row.can_auto_trigger === 1 && isFor(row, agent))
    .filter(({ id, enabled }) => enabled === 1 || additionalResidentSkillIds.includes(id))
    .filter(({ id }) => id !== excludeSkillId)
    .map(({ id, name, description, description_en }) => ({
      skillId: id,
      name,
      lineChars: candidateLineChars(name, description, description_en),
    }))
  const usedChars = entries.reduce((sum, { lineChars }) => sum + lineChars, 0)
  const fits = usedChars + candidateChars <= SKILL_L1_BUDGET_CHARS
  const blockedBy = fits ? null : 'l1'
  return { fits, candidateChars, usedChars, budgetChars: SKILL_L1_BUDGET_CHARS, entries, blockedBy }
}

export function assertSkillL1BudgetForAuthorUi(connection: Connection, input: BudgetInput): void {
  const { fits, usedChars, budgetChars, candidateChars, entries } = evaluateSkillL1Budget(connection, input)
  if (fits) return
  const on = entries.map(({ name, lineChars }) => `${name}(${lineChars})`).join('、')
  throw refuse(
    'CONFLICT',
    `启用技能的常驻上下文预算已满（已用 ${usedChars}/${budgetChars} 字符，本次需 ${candidateChars}）。请先停用一个技能或缩短描述。当前启用：${on}`,
    'budget_full',
    { usedChars, budgetChars, candidateChars },
  )
}
