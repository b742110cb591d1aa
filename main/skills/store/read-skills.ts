import { createHash } from 'node:crypto'
import type { InvocableCommand, SkillAgent, SkillDetail, SkillSummary } from '../../../shared/skills/index.ts'
import type { Language } from '../../../shared/text/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { listReferenceRows, type ReferenceRow, toReference } from './references.ts'
import {
  descriptionOf,
  displayNameOf,
  findSkillRow,
  isFor,
  type ListedSkillRow,
  listSkillRows,
  localized,
  type SkillRow,
  toSkillSummary,
} from './skill-rows.ts'

/** Of every source, also those that the marketplace has withdrawn. */
export const listAgentSkills = (connection: Connection, locale?: Language): SkillSummary[] =>
  listSkillRows(connection).map((row) => toSkillSummary(row, locale))

export function getAgentSkillById(connection: Connection, id: string, locale?: Language): SkillDetail | null {
  const row = findSkillRow(connection, id)
  if (!row) return null
  const references = listReferenceRows(connection, id)
  return {
    ...toSkillSummary(row, locale),
    bodyMarkdown: localized(locale, row.body_markdown, row.body_markdown_en),
    references: references.map((reference) => toReference(reference, locale)),
    textHash: hashSkillTexts(row, references),
  }
}

/** Equal as long as nobody has changed a text of the skill, whatever was switched on or off meanwhile. */
export function hashSkillTexts(row: SkillRow, references: readonly ReferenceRow[]): string {
  const textsOf = (one: SkillRow | ReferenceRow) => [
    one.description,
    one.description_en,
    one.body_markdown,
    one.body_markdown_en,
  ]
  const texts = [
    row.display_name,
    row.display_name_en,
    textsOf(row),
    references.map((reference) => [reference.name, ...textsOf(reference)]),
  ]
  return createHash('sha256').update(JSON.stringify(texts)).digest('hex')
}

/** The skill that answers to a name. */
export function resolveSkillRowIdForAgent(
  connection: Connection,
  name: string,
  agent: SkillAgent,
  boundSkillIds: readonly string[] = [],
): string | null {
  return usableSkills(connection, agent, boundSkillIds).find((row) => row.name === name)?.id ?? null
}

/** In its novel, what that has taken on comes before its namesakes, also when it is off everywhere else. */
function usableSkills(
  connection: Connection,
  agent: SkillAgent,
  boundSkillIds: readonly string[],
): ListedSkillRow[] {
  const isBound = ({ id }: ListedSkillRow) => boundSkillIds.includes(id)
  return listSkillRows(connection)
    .filter((row) => row.quarantined_at === null && isFor(row, agent))
    .sort((one, other) => Number(isBound(other)) - Number(isBound(one)))
}

export interface CommandSkill extends InvocableCommand {
  skillId: string
}

/** What can be started with a slash: of each name the skill that answers to it, sorted by name. */
export function listCommandSkills(
  connection: Connection,
  agents: readonly SkillAgent[],
  boundSkillIds: readonly string[],
  locale?: Language,
): CommandSkill[] {
  const commands = new Map<string, CommandSkill>()
  for (const row of agents.flatMap((agent) => usableSkills(connection, agent, boundSkillIds))) {
    if (row.can_command === 0 || commands.has(row.name)) continue
    commands.set(row.name, {
      skillId: row.id,
      name: row.name,
      displayName: displayNameOf(row, locale),
      description: descriptionOf(row, locale),
    })
  }
  return [...commands.values()].sort((one, other) => (one.name < other.name ? -1 : 1))
}
