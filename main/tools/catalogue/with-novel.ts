import type { ToolScope } from '../../assistant/index.ts'
import { findMadeProjectId } from '../../assistant/record/index.ts'
import type { ToolFactories } from './tool.ts'

/**
 * Offers these only where there is a novel to work on: in its own conversations, and in the one that has made it. Every other
 * request is spared their definitions.
 */
export const withNovel = (factories: ToolFactories): ToolFactories =>
  Object.fromEntries(
    Object.entries(factories).map(([name, make]) => [
      name,
      (scope: ToolScope) => (hasNovel(scope) ? make(scope) : null),
    ]),
  )

const hasNovel = ({ scopeType, sessionId, database }: ToolScope): boolean =>
  scopeType === 'project' || database.read((connection) => findMadeProjectId(connection, sessionId)) !== null
