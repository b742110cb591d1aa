import type { ToolScope } from '../../assistant/index.ts'
import { novelOfSession } from '../../assistant/record/index.ts'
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

const hasNovel = (scope: ToolScope): boolean =>
  scope.database.read((connection) => novelOfSession(connection, scope)) !== null
