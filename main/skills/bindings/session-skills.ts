import type { SkillAgent } from '../../../shared/skills/index.ts'
import type { Language } from '../../../shared/text/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { type CommandSkill, listCommandSkills } from '../store/read-skills.ts'
import { listBoundSkillRowIds } from './bindings.ts'

interface SkillSession {
  scopeType: 'global' | 'project'
  /** The novel that it writes: its own, or one that it has made. */
  novelId: string | null
}

/** Whose skills a conversation has. One outside of novels also has those to write the novel that it has made. */
export function skillAgentsOf({ scopeType, novelId }: SkillSession): SkillAgent[] {
  if (scopeType === 'project') return ['writing']
  return novelId === null ? ['general'] : ['general', 'writing']
}

/** What the author can start with a slash in a conversation. */
export const listSessionCommands = (
  connection: Connection,
  session: SkillSession,
  locale?: Language,
): CommandSkill[] =>
  listCommandSkills(
    connection,
    skillAgentsOf(session),
    listBoundSkillRowIds(connection, session.novelId),
    locale,
  )
