import { lazyGroupOf } from '../../../shared/assistant/index.ts'
import type { LocalDatabase } from '../../runtime/index.ts'
import type { AssistantTool } from '../calls/index.ts'
import { readLoadedToolGroups } from '../record/index.ts'
import type { ToolScope } from '../tool-scope.ts'

/**
 * The tools that the next request holds: those that are always there, then what the conversation has loaded, in that order.
 * Put in between, it would change the beginning of the request, which the provider has in its cache.
 */
export function offeredTools(
  database: LocalDatabase,
  scope: Pick<ToolScope, 'sessionId' | 'scopeType' | 'windowTokens'>,
  tools: readonly AssistantTool[],
): readonly AssistantTool[] {
  if (!tools.some(({ name }) => name === 'load_tools')) return tools
  const within = (group?: string) => tools.filter(({ name }) => lazyGroupOf(name, scope) === group)
  return [undefined, ...database.read((db) => readLoadedToolGroups(db, scope.sessionId))].flatMap(within)
}
