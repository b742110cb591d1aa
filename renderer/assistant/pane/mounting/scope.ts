import type { AssistantScope } from '../../../../shared/assistant/index.ts'
import type { MountedSession } from '../../assistant-store.ts'

/** What the page beside the conversation is about. */
export function routeScopeOf(pathname: string): AssistantScope {
  const projectId = /^\/projects\/([^/]+)/.exec(pathname)?.[1]
  return projectId === undefined
    ? { scopeType: 'global' }
    : { scopeType: 'project', projectId: decodeURIComponent(projectId) }
}

export const scopeKey = (scope: AssistantScope): string =>
  scope.scopeType === 'project' ? `project:${scope.projectId}` : 'global'

export const isSameScope = (one: AssistantScope, other: AssistantScope): boolean =>
  scopeKey(one) === scopeKey(other)

export const scopeOfSession = ({ projectId }: { projectId: string | null }): AssistantScope =>
  projectId === null ? { scopeType: 'global' } : { scopeType: 'project', projectId }

/** Whether a conversation belongs beside a page that is about this: also beside the novel that it has just made. */
export const isAbout = ({ scope, madeProjectId }: MountedSession, page: AssistantScope): boolean =>
  isSameScope(scope, page) || (page.scopeType === 'project' && page.projectId === madeProjectId)

/**
 * What becomes of the conversation when the author comes to another page: `resolve` is the latest one about what that page
 * shows, and whoever wanted a new one gets a new one about that. One that is being answered stays.
 */
export function resolveMountedSession(
  routeScope: AssistantScope,
  mounted: MountedSession | null,
  hasActiveRun: boolean,
): 'keep' | 'draft' | 'resolve' {
  if (!mounted) return 'resolve'
  if (hasActiveRun || isAbout(mounted, routeScope)) return 'keep'
  return mounted.isWanted ? 'draft' : 'resolve'
}
