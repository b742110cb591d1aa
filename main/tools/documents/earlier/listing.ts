import { digestOf, DocumentError } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import type { DocumentFormat, FormatTexts } from '../family.ts'
import { type NamedDocument, namedDocuments } from '../named.ts'
import { documentPath, parseDocumentPath } from '../paths.ts'
import { cursorAt, cursorOffset } from './cursors.ts'

// Earlier versions went through documents as through folders. Today's have names; their addresses still make a tree.

export interface ListedDocument {
  path: string
  title: string
  /** Absent for a folder. */
  document?: NamedDocument
}

export interface ListingRequest {
  directory?: string
  titleQuery?: string
  kind?: string
  cursor?: string
  limit?: number
}

/** What was left unfinished has addresses of its own, and is found here. */
const DRAFTS = 'app://drafts/'

/** A conversation that has moved on to another novel since the turn began reads nothing more for it. */
export function assertDocumentSession(
  connection: Connection,
  { sessionId, scopeType, projectId }: ToolScope,
): void {
  const isSame = connection
    .prepare('SELECT 1 FROM ai_assistant_sessions WHERE id = ? AND scope_type = ? AND project_id IS ?')
    .get(sessionId, scopeType, projectId)
  if (!isSame)
    throw new DocumentError('SCOPE_DENIED', 'The document session scope changed. Start a new turn.')
}

/** One folder's documents and folders, in the order in which they are found. */
export function listDirectory(
  connection: Connection,
  scope: ToolScope,
  { directory, titleQuery = '', kind }: ListingRequest,
): ListedDocument[] {
  assertDocumentSession(connection, scope)
  const place =
    directory ??
    (scope.projectId === null ? 'app://' : documentPath('app', ['projects', scope.projectId], true))
  if (directory !== undefined && !parseDocumentPath(directory).directory)
    throw new DocumentError('INVALID_DIRECTORY', 'Use a directory path ending in /.')
  const entries = new Map<string, ListedDocument>()
  for (const document of namedDocuments(connection, scope)) {
    const path = place === DRAFTS || place === 'app://' ? shownPath(document.path) : document.path
    if (!path.startsWith(place)) continue
    const [name = '', ...deeper] = path.slice(place.length).split('/')
    if (deeper.length === 0) entries.set(document.path, { ...titled(document), document })
    else if (!entries.has(`${place}${name}/`))
      entries.set(`${place}${name}/`, { path: `${place}${name}/`, title: decodeURIComponent(name) })
  }
  if (entries.size === 0 && place !== DRAFTS)
    throw new DocumentError('DOCUMENT_NOT_FOUND', 'Unknown document directory. Start with app://projects/.')
  const wanted = titleQuery.toLocaleLowerCase()
  return [...entries.values()].filter(
    ({ title, document }) =>
      title.toLocaleLowerCase().includes(wanted) && (kind === undefined || document?.locator.kind === kind),
  )
}

const titled = ({ path, locator: { name, section } }: NamedDocument) => ({
  path,
  title: section ? `${name} · ${section}` : name,
})

const shownPath = (path: string): string =>
  path.startsWith('draft://') ? `${DRAFTS}${encodeURIComponent(path)}` : path

const formatKeyOf = ({ locator, family }: NamedDocument): string => `${locator.kind}:${family.format.type}`

/** One page of a folder. What several documents have in common of their form is told once. */
export function listAgentDocuments(connection: Connection, scope: ToolScope, request: ListingRequest) {
  const entries = listDirectory(connection, scope, request)
  const told = entries.map(({ path, title, document }) => ({
    path,
    title,
    directory: document === undefined,
    ...(document && { kind: document.locator.kind, formatKey: formatKeyOf(document) }),
  }))
  const { directory, titleQuery, kind, cursor, limit = 20 } = request
  const binding = digestOf(['list', directory ?? null, titleQuery ?? null, kind ?? null, told])
  const offset = cursorOffset(cursor, binding)
  const end = offset + limit
  const formats: Record<string, Pick<DocumentFormat, 'type'> & Pick<FormatTexts, 'hint'>> = {}
  for (const { document } of entries.slice(offset, end))
    if (document) {
      const { type, texts } = document.family.format
      formats[formatKeyOf(document)] = { type, hint: texts[scope.language].hint }
    }
  return {
    items: told.slice(offset, end),
    formats,
    nextCursor: end < told.length ? cursorAt(binding, end) : null,
  }
}
