import type { AiAssistantSession, CommandInvocation } from '../../../shared/assistant/index.ts'
import type { Connection, NarrativeLanguage } from '../../runtime/index.ts'
import { findCommandSkill } from '../context/skill-context.ts'
import { beginAgentCommand, CREATE_NOVEL, getActiveAgentCommand, novelOfSession } from '../record/index.ts'

/** A slash at the very beginning, then a name alone: "/etc/hosts" is a path, and no command either without a skill. */
const TYPED = /^\s*\/([a-z0-9][a-z0-9-]*)(?=\s|$)/

/**
 * The command that a message begins with, if there is a skill for it. The conversation follows the last one typed, unless it
 * is just making a novel: that is finished first.
 */
export function beginTypedCommand(
  connection: Connection,
  { id, projectId }: Pick<AiAssistantSession, 'id' | 'projectId'>,
  content: string,
  language: NarrativeLanguage,
): CommandInvocation | null {
  const slug = TYPED.exec(content)?.[1]
  if (!slug) return null
  const novelId = novelOfSession(connection, { sessionId: id, projectId })
  const skill = findCommandSkill(connection, { projectId, novelId }, slug, language)
  if (!skill) return null
  const active = getActiveAgentCommand(connection, id)
  if (active?.name !== CREATE_NOVEL || active.projectId === null) beginAgentCommand(connection, id, slug)
  const { skillId, displayName, description } = skill
  return { slug, skillId, displayName: displayName ?? slug, description }
}
