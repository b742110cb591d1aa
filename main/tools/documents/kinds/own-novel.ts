import { DocumentError, findMentioned, resolveAgentProjectId } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import { getProject } from '../../../novel/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import { comparableName } from '../../../story/index.ts'
import type { DocumentQuery } from '../locators.ts'

/**
 * The novel whose documents a conversation has, and what a model wants of them. There is only one novel, so it need not be
 * named: undefined when another one is, and as long as a conversation outside of novels has made none.
 */
export function wantedInNovel(
  connection: Connection,
  scope: ToolScope,
  { filter: { project, ...filter } = {}, ...wanted }: DocumentQuery,
): { projectId: string; wanted: DocumentQuery } | undefined {
  const projectId = novelOf(connection, scope)
  if (!projectId || (project !== undefined && !isCalled(connection, scope, projectId, String(project))))
    return undefined
  return { projectId, wanted: { ...wanted, filter } }
}

function novelOf(connection: Connection, scope: ToolScope): string | undefined {
  try {
    return resolveAgentProjectId(connection, scope)
  } catch (error) {
    if (scope.scopeType === 'global' && error instanceof DocumentError) return undefined
    throw error
  }
}

const isCalled = (connection: Connection, scope: ToolScope, projectId: string, name: string): boolean =>
  comparableName(name) === comparableName(getProject(connection, projectId)?.title ?? '') ||
  name === findMentioned(connection, scope, 'project', projectId)
