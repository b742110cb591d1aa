import { presentAssetId, presentChapterId } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { novelOfSession } from '../record/index.ts'
import { DocumentError } from './refusals.ts'

/**
 * A model never sees an id. What a result shows it gets a short handle ("d1f"), and the handle remembers which version
 * was shown: only what was read can be changed, and only while it still is what was read. Handles belong to the
 * conversation; the agents that it sends out use the same ones.
 */
export interface HandleScope {
  sessionId: string
  scopeType: 'global' | 'project'
  projectId: string | null
}

interface ObjectReference {
  kind: 'object'
  objectKind: string
  id: string
  revision: string | null
}

interface NamedDocumentReference {
  kind: 'named-document'
  path: string
  key: string
}

type HandleReference = ObjectReference | NamedDocumentReference

interface SessionRow {
  id: string
  scopeType: string
  projectId: string | null
  parentId: string | null
  revokedAt: number | null
}

const readSession = (connection: Connection, id: string) =>
  statement(
    connection,
    `SELECT id, scope_type AS scopeType, project_id AS projectId, parent_session_id AS parentId,
       revoked_at AS revokedAt
     FROM ai_assistant_sessions WHERE id = ?`,
  ).get(id) as SessionRow | undefined

/** The conversation of a scope; refused in these words when it has ended, or belongs elsewhere by now. */
function requireOwnSession(connection: Connection, scope: HandleScope, refusal: string): SessionRow {
  const session = readSession(connection, scope.sessionId)
  const isScope = session?.scopeType === scope.scopeType && session.projectId === scope.projectId
  if (!session || session.revokedAt !== null || !isScope) throw new DocumentError('SCOPE_DENIED', refusal)
  return session
}

/** The conversation at the root, to which all handles belong. */
export function handleScopeId(connection: Connection, scope: HandleScope): string {
  const refusal = 'This reference is no longer available to this session.'
  let session: SessionRow | undefined = requireOwnSession(connection, scope, refusal)
  const seen = new Set([session.id])
  while (session.parentId !== null) {
    if (seen.has(session.parentId)) throw new DocumentError('SCOPE_DENIED', 'Invalid session tree.')
    seen.add(session.parentId)
    session = readSession(connection, session.parentId)
    if (!session || session.revokedAt !== null)
      throw new DocumentError('SCOPE_DENIED', 'The parent session is no longer available.')
  }
  return session.id
}

/**
 * Notes that the model was shown an object, in this version or, with null, only that there is one. What a helper reads,
 * whoever has sent it out has not read: there the helper only learns the handle.
 */
export function observeObject(
  connection: Connection,
  scope: HandleScope,
  kind: string,
  key: string,
  version: string | number | null,
  payload?: HandleReference,
  env: Env = systemEnv,
): string {
  const owner = handleScopeId(connection, scope)
  const isHelper = owner !== scope.sessionId
  const revision = version === null || isHelper ? null : String(version)
  const known = connection
    .prepare(
      `UPDATE agent_document_references SET observed_version = iif(@isHelper, observed_version, @revision),
         observed_at = @now
       WHERE session_id = @owner AND object_kind = @kind AND object_key = @key RETURNING id`,
    )
    .pluck()
    .get({ isHelper: Number(isHelper), revision, now: env.now(), owner, kind, key }) as number | undefined
  if (known !== undefined) return handleOf(known)
  const reference = payload ?? { kind: 'object', objectKind: kind, id: key, revision }
  const { lastInsertRowid } = connection
    .prepare(
      `INSERT INTO agent_document_references (session_id, payload_json, object_kind, object_key,
         observed_version, observed_at) VALUES (?, ?, ?, ?, ?, ?)`,
    )
    .run(owner, JSON.stringify(reference), kind, key, revision, env.now())
  return handleOf(Number(lastInsertRowid))
}

/**
 * For whoever takes back what was noted: answers, after that was noted, how to give the same handles out once more. Nothing
 * counts as read by them.
 */
export function noteNewHandles(connection: Connection): () => () => void {
  const last = connection
    .prepare('SELECT coalesce(max(id), 0) FROM agent_document_references')
    .pluck()
    .get() as number
  return () => {
    const made = connection.prepare('SELECT * FROM agent_document_references WHERE id > ?').all(last)
    return () => {
      const insert = connection.prepare(
        `INSERT INTO agent_document_references (id, session_id, payload_json, object_kind, object_key, observed_at)
         VALUES (@id, @session_id, @payload_json, @object_kind, @object_key, @observed_at)`,
      )
      for (const handle of made) insert.run(handle)
    }
  }
}

export function resolveReference(
  connection: Connection,
  scope: HandleScope,
  handle: string,
): HandleReference {
  const row = connection
    .prepare(
      `SELECT object_kind AS objectKind, object_key AS key, observed_version AS revision, payload_json AS payload
       FROM agent_document_references WHERE session_id = ? AND id = ?`,
    )
    .get(handleScopeId(connection, scope), numberOf(handle)) as
    | { objectKind: string; key: string; revision: string | null; payload: string }
    | undefined
  if (!row)
    throw new DocumentError('UNKNOWN_HANDLE', 'Find or read the object in this conversation before using it.')
  const { objectKind, key, revision, payload } = row
  if (objectKind === 'document-name') return { ...(JSON.parse(payload) as NamedDocumentReference), key }
  return { kind: 'object', objectKind, id: key, revision }
}

const LISTED_BY: Record<string, string> = {
  chapter: 'list_chapters',
  asset: 'list_assets',
  plotline: 'list_plotlines',
  volume: 'list_outline_nodes',
}

/** Of several names in one call the model must know which one is meant. */
function refuseUnknown(value: unknown, kind: string): never {
  const given = typeof value === 'string' ? value.slice(0, 100) : ''
  const tool = LISTED_BY[kind] ?? 'a tool that lists or reads it'
  throw new DocumentError(
    'UNKNOWN_HANDLE',
    `"${given}" is no ref of any ${kind} here. Take the ref from ${tool}.`,
  )
}

/** What a handle, or an id that the conversation has seen, stands for, in the version that the model knows. */
export function resolveHandle(
  connection: Connection,
  scope: HandleScope,
  value: unknown,
  kind: string,
): { id: string; version: string; ref: string } {
  const known = typeof value === 'string' && value ? findObserved(connection, scope, kind, value) : undefined
  if (!known) refuseUnknown(value, kind)
  const { version } = known
  if (version === null) throw new DocumentError('READ_REQUIRED', `Read this ${kind} before changing it.`)
  return { ...known, version }
}

/**
 * The handle of something that a result only speaks of, such as who took part in an event. What the model knows of it stays
 * as it was: only reading it allows a change.
 */
export const mentionObject = (connection: Connection, scope: HandleScope, kind: string, id: string): string =>
  findMentioned(connection, scope, kind, id) ?? observeObject(connection, scope, kind, id, null)

export const findMentioned = (
  connection: Connection,
  scope: HandleScope,
  kind: string,
  id: string,
): string | undefined => findObserved(connection, scope, kind, id)?.ref

/** What a model speaks of, whether or not it has read that. */
export function resolveMention(
  connection: Connection,
  scope: HandleScope,
  value: string,
  kind: string,
): string {
  const known = findObserved(connection, scope, kind, value)
  if (!known) refuseUnknown(value, kind)
  return known.id
}

/**
 * Binds a document's name, as the model uses it, to the document that bore it first: so it is noticed when another one
 * does. `key` is the same for equal names.
 */
export function observeNamedDocument(
  connection: Connection,
  scope: HandleScope,
  { key, path }: { key: string; path: string },
  replaceTarget = false,
): void {
  const reference = { kind: 'named-document', path, key } as const
  if (replaceTarget)
    connection
      .prepare(
        `UPDATE agent_document_references SET payload_json = ?
         WHERE session_id = ? AND object_kind = 'document-name' AND object_key = ?`,
      )
      .run(JSON.stringify(reference), handleScopeId(connection, scope), key)
  observeObject(connection, scope, 'document-name', key, null, reference)
}

export function observedNamedDocumentPath(
  connection: Connection,
  scope: HandleScope,
  key: string,
): string | null {
  const known = findObserved(connection, scope, 'document-name', key)
  const reference = known && resolveReference(connection, scope, known.ref)
  return reference?.kind === 'named-document' ? reference.path : null
}

/** All names that are bound, the latest first. */
export const listNamedDocuments = (
  connection: Connection,
  scope: HandleScope,
): { key: string; path: string }[] =>
  statement(
    connection,
    `SELECT object_key AS key, payload_json ->> '$.path' AS path FROM agent_document_references
     WHERE session_id = ? AND object_kind = 'document-name' ORDER BY observed_at DESC, id DESC`,
  ).all(handleScopeId(connection, scope)) as { key: string; path: string }[]

function findObserved(connection: Connection, scope: HandleScope, kind: string, value: string) {
  const row = statement(
    connection,
    `SELECT id, object_key AS key, observed_version AS version FROM agent_document_references
     WHERE session_id = ? AND object_kind = ? AND (object_key = ? OR id = ?)`,
  ).get(handleScopeId(connection, scope), kind, value, numberOf(value)) as
    | { id: number; key: string; version: string | null }
    | undefined
  if (!row) return undefined
  const present = { chapter: presentChapterId, asset: presentAssetId }[kind]
  const id = present?.(connection, row.key) ?? row.key
  return { id, version: row.version, ref: handleOf(row.id) }
}

const handleOf = (id: number): string => `d${id.toString(36)}`

function numberOf(handle: string): number {
  const id = /^d[0-9a-z]+$/.test(handle) ? Number.parseInt(handle.slice(1), 36) : -1
  return Number.isSafeInteger(id) ? id : -1
}

/** The novel that a conversation may change: its own, or the one that it has made. */
export function resolveAgentProjectId(connection: Connection, scope: HandleScope): string {
  const session = requireOwnSession(connection, scope, 'This session cannot edit a novel.')
  if (scope.scopeType === 'global' && session.parentId !== null)
    throw new DocumentError('SCOPE_DENIED', 'Only the main agent can create a novel.')
  const projectId = novelOfSession(connection, scope)
  if (!projectId)
    throw new DocumentError(
      'PROJECT_REQUIRED',
      'Create the novel first, or open its project conversation before editing it.',
    )
  if (!connection.prepare('SELECT 1 FROM projects WHERE id = ? AND deleted_at IS NULL').get(projectId))
    throw new DocumentError('PROJECT_UNAVAILABLE', 'The current novel is unavailable.')
  return projectId
}
