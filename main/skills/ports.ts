import { type Connection, definePorts } from '../runtime/index.ts'
import type { TurnSkills } from './bindings/turn-skills.ts'

interface SkillPorts {
  /** The novel that a conversation writes: its own, or one that it has made. */
  novelOfSession(
    connection: Connection,
    session: { sessionId: string; projectId: string | null },
  ): string | null
  /** Of a novel's ways of writing the names of those whose whole text has no room in a request to the author's model. */
  findStylesLeftOut(connection: Connection, projectId: string, styles: TurnSkills['styles']): string[]
}

export const { ports: skillPorts, connect: connectSkillPorts } = definePorts<SkillPorts>({
  novelOfSession: (_connection, { projectId }) => projectId,
  findStylesLeftOut: () => [],
})
