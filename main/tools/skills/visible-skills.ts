import type { SkillAgent, SkillLocale, SkillSummary } from '../../../shared/skills/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { listFollowedCommands, novelOfSession } from '../../assistant/record/index.ts'
import type { Connection } from '../../runtime/index.ts'
import {
  listAgentSkills,
  listBoundSkillRowIds,
  listSessionCommands,
  resolveSkillRowIdForAgent,
  skillAgentsOf,
} from '../../skills/index.ts'

export const skillAgentOf = ({ scopeType }: Pick<ToolScope, 'scopeType'>): SkillAgent =>
  scopeType === 'project' ? 'writing' : 'general'

/** Outside of novels the author's assistant manages all that its author has written; helpers manage nothing. */
const managesAll = ({ scopeType, role }: ToolScope): boolean => scopeType === 'global' && role === 'author'

export const isOwnSkill = (skill: Pick<SkillSummary, 'source' | 'protected'>): boolean =>
  skill.source === 'user' && !skill.protected

/**
 * What an assistant may know of: the skills that serve it, and those that it manages. Outside of novels it also chooses the
 * way of writing of the novel that it makes.
 */
export const listVisibleSkills = (
  connection: Connection,
  scope: ToolScope,
  locale?: SkillLocale,
): SkillSummary[] => {
  const { scopeType } = scope
  const agents = skillAgentsOf({ scopeType, novelId: novelOfSession(connection, scope) })
  return listAgentSkills(connection, locale).filter(
    (skill) =>
      !skill.quarantined &&
      (skill.targetAgents.some((agent) => agents.includes(agent)) ||
        ((isOwnSkill(skill) || skill.category === 'style') && managesAll(scope))),
  )
}

/** Tells which skill a name stands for, and whether that is a command by which the conversation works. */
export function skillFinder(connection: Connection, scope: ToolScope) {
  const session = { scopeType: scope.scopeType, novelId: novelOfSession(connection, scope) }
  const followed = listFollowedCommands(connection, scope)
  const commands = listSessionCommands(connection, session).filter(({ name }) => followed.includes(name))
  const agents = skillAgentsOf(session)
  const taken = listBoundSkillRowIds(connection, session.novelId)
  return (name: string): { id: string | null; isCommand: boolean } => {
    const command = commands.find((skill) => skill.name === name)
    const ids = agents.map((agent) => resolveSkillRowIdForAgent(connection, name, agent, taken))
    return { id: command?.skillId ?? ids.find((id) => id !== null) ?? null, isCommand: command !== undefined }
  }
}
