import {
  digestOf,
  type HandleScope,
  rememberDocument,
  resolveAgentProjectId,
  resolveDocument,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { getProjectInstructions, upsertProjectInstructions } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'

/** A text of the author's as the assistant reads it. Whoever changes it names the revision that was read. */
export interface AgentDocument {
  path: string
  title: string
  text: string
  revision: string
}

/** How the author wants this novel to be written. */
export function readRules(connection: Connection, scope: ToolScope): AgentDocument {
  const projectId = resolveAgentProjectId(connection, scope)
  const { content = '', version = 0 } = getProjectInstructions(connection, projectId) ?? {}
  const path = `app://projects/${projectId}/rules.md`
  return {
    path,
    title: scope.language === 'en-US' ? 'Writing rules' : '写作规则',
    text: content.replace(/\r\n?/g, '\n'),
    revision: digestOf([path, 1, version, content]),
  }
}

export function writeRules(connection: Connection, scope: ToolScope, content: string): AgentDocument {
  upsertProjectInstructions(connection, { projectId: resolveAgentProjectId(connection, scope), content })
  return readRules(connection, scope)
}

/** From now on the model knows this state, and may change it. */
export const markAsRead = (connection: Connection, scope: HandleScope, { path, revision }: AgentDocument) =>
  rememberDocument(connection, scope, path, revision)

/** The revision that the model has read last. Refuses a document that it has only heard of. */
export const revisionRead = (connection: Connection, scope: HandleScope, { path }: AgentDocument): string =>
  resolveDocument(connection, scope, rememberDocument(connection, scope, path), true).revision!
