/*
 * Answers the request for the tools that an agent offers to skill authors; an agent outside
 * `SKILL_AGENTS` fails the schema.
 */
import { z } from 'zod'
import { SKILL_AGENTS } from '../../../shared/skills/index.ts'
import { answer } from '../../ipc/index.ts'
import { listAuthorTools } from '../catalogue/registry.ts'

export function answerSkillAuthors(): void {
  answer('agentSkillListTools', z.object({ agent: z.enum(SKILL_AGENTS) }), ({ agent }) =>
    listAuthorTools(agent),
  )
}
