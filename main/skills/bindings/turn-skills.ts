import {
  countCharacters,
  SKILL_L1_BUDGET_CHARS,
  type SkillAgent,
  skillLine,
  type SkillLocale,
} from '../../../shared/skills/index.ts'
import { type Connection, warnMetadata } from '../../runtime/index.ts'
import { findSkillRow, isFor, type ListedSkillRow, listSkillRows, localized } from '../store/skill-rows.ts'
import { listBoundSkillRowIds } from './bindings.ts'

interface TurnSkillsInput {
  agent: SkillAgent
  /** Skills that are off, but wanted for this one message. */
  enabledSkillNames?: readonly string[]
  /** The skill of the slash command that the conversation follows. */
  invokedCommandSkillId?: string | null
  language: SkillLocale
  /** Null outside of novels. */
  projectId: string | null
}

export interface TurnSkills {
  /** What the assistant is told of, in this order. */
  advertised: { name: string; description: string }[]
  /** What the novel has taken on and there is no room to tell of. */
  truncatedBoundSkills: string[]
  /** The novel's ways of writing, the oldest first; the assistant needs their whole text. */
  styles: { name: string; body: string }[]
}

/** What the assistant hears of skills in one turn. It loads the rest when it needs it. */
export function resolveTurnSkills(connection: Connection, input: TurnSkillsInput): TurnSkills {
  const { agent, language, projectId } = input
  const rows = listSkillRows(connection).filter((row) => row.quarantined_at === null && isFor(row, agent))
  const bound = boundSkills(rows, listBoundSkillRowIds(connection, projectId))
  // By its name the assistant loads the novel's own, so it hears of that one.
  const everywhere = skillsOfAll(rows, input).map((row) =>
    row.id === input.invokedCommandSkillId ? row : (bound.find(({ name }) => name === row.name) ?? row),
  )
  const names = new Set(everywhere.map(({ name }) => name))
  const lengthOf = ({ name, description, description_en }: ListedSkillRow) =>
    countCharacters(skillLine(name, localized(language, description, description_en)))

  const costOf = (row: ListedSkillRow) => (names.has(row.name) ? 0 : lengthOf(row))
  let usedChars = [...everywhere.map(lengthOf), ...bound.map(costOf)].reduce((sum, each) => sum + each, 0)
  const truncatedBoundSkills: string[] = []
  while (usedChars > SKILL_L1_BUDGET_CHARS && bound.length) {
    const last = bound.pop()!
    usedChars -= costOf(last)
    truncatedBoundSkills.unshift(last.name)
  }
  if (truncatedBoundSkills.length)
    warnMetadata('[skills] Not all that the novel has taken on can be told', {
      numbers: { dropped: truncatedBoundSkills.length, usedChars },
    })
  return {
    advertised: [...everywhere, ...bound.filter(({ name }) => !names.has(name))].map((row) => ({
      name: row.name,
      description: localized(language, row.description, row.description_en),
    })),
    truncatedBoundSkills,
    styles: bound
      .filter(({ category }) => category === 'style')
      .map(({ id, name }) => {
        const { body_markdown: body, body_markdown_en: english } = findSkillRow(connection, id)!
        return { name, body: localized(styleLanguage(connection, input), body, english) }
      }),
  }
}

/** One skill of each name: the typed command before what is on, and that before what is wanted for this message. */
function skillsOfAll(
  rows: readonly ListedSkillRow[],
  { enabledSkillNames = [], invokedCommandSkillId }: TurnSkillsInput,
): ListedSkillRow[] {
  const chosen = new Map<string, { row: ListedSkillRow; rank: number }>()
  for (const row of rows) {
    const isCommand = row.id === invokedCommandSkillId && row.can_command === 1
    const isOffered =
      row.can_auto_trigger === 1 && (row.enabled === 1 || enabledSkillNames.includes(row.name))
    if (!isCommand && !isOffered) continue
    const rank = isCommand ? 2 : row.enabled
    if (rank > (chosen.get(row.name)?.rank ?? -1)) chosen.set(row.name, { row, rank })
  }
  return [...chosen.values()].map(({ row }) => row)
}

/** Of two with one name the one that comes first among all, at the place of the older binding. */
function boundSkills(rows: readonly ListedSkillRow[], boundIds: readonly string[]): ListedSkillRow[] {
  const offered = rows.filter(({ id, can_auto_trigger }) => can_auto_trigger === 1 && boundIds.includes(id))
  const names = new Set(boundIds.flatMap((id) => offered.find((row) => row.id === id)?.name ?? []))
  return [...names].map((name) => offered.find((row) => row.name === name)!)
}

/** A style speaks the language of the manuscript, whatever its author's screen does. */
function styleLanguage(connection: Connection, { projectId, language }: TurnSkillsInput): SkillLocale {
  const manuscript = connection
    .prepare('SELECT language FROM projects WHERE id = ?')
    .pluck()
    .get(projectId) as string | null | undefined
  if (!manuscript) return language
  return manuscript === 'zh-CN' ? 'zh-CN' : 'en-US'
}
