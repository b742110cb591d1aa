import { numberWanted } from '../../../shared/novel/index.ts'
import {
  DocumentError,
  enqueueToolObservation,
  forgetShownText,
  listNamedDocuments,
  observedNamedDocumentPath,
  observeNamedDocument,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { familiesOf } from './families.ts'
import type { DocumentEntry, DocumentFamily } from './family.ts'
import { aliasKey, type DocumentQuery, matchesLocator, queryOfAlias } from './locators.ts'
import { readAlike } from './looked-for.ts'

export interface NamedDocument extends DocumentEntry {
  family: DocumentFamily
}

const MAX_CANDIDATES = 20

/** The documents of a conversation, or those that the model can mean. */
export const namedDocuments = (
  connection: Connection,
  scope: ToolScope,
  wanted: DocumentQuery = {},
): NamedDocument[] =>
  familiesOf(scope)
    .filter(({ kind }) => wanted.kind === undefined || wanted.kind === kind)
    .flatMap((family) => family.find(connection, scope, wanted).map((entry) => ({ ...entry, family })))

/**
 * The one document that a model means. A name stays with the document that bore it when it was read: should another one
 * bear it now, the model hears of it before it reads or writes that one.
 */
export async function resolveNamedDocument(scope: ToolScope, wanted: DocumentQuery): Promise<NamedDocument> {
  const key = aliasKey(wanted)
  const { known, matches } = scope.database.read((connection) => ({
    known: observedNamedDocumentPath(connection, scope, key) ?? knownByMore(connection, scope, wanted),
    matches: meantDocuments(connection, scope, wanted),
  }))
  const [document, ...others] = matches
  const candidates = matches.slice(0, MAX_CANDIDATES).map(({ locator }) => locator)
  if (known !== null && !matches.some(({ path }) => path === known)) {
    const current = scope.database
      .read((connection) => namedDocuments(connection, scope, { kind: wanted.kind }))
      .find(({ path }) => path === known)?.locator
    if (document && !others.length)
      await enqueueToolObservation(scope, (connection) => {
        observeNamedDocument(connection, scope, { key, path: document.path }, true)
        forgetShownText(connection, scope.sessionId, document.path)
      })
    throw new DocumentError(
      'DOCUMENT_RENAMED',
      'The previously observed target was renamed or removed. Read the current target before editing.',
      { modelView: { current, candidates } },
    )
  }
  if (!document)
    throw new DocumentError(
      'DOCUMENT_NOT_FOUND',
      'No accessible document has this exact title. Use find_documents.',
    )
  if (others.length)
    throw new DocumentError(
      'AMBIGUOUS_NAME',
      'Several documents have this title. Use a candidate’s filter and section.',
      { modelView: { candidates, totalMatches: matches.length } },
    )
  return document
}

/**
 * Models write titles with the signs and letters of their own, and numbers as text: where none is called exactly so, those
 * that read alike.
 */
export function meantDocuments(
  connection: Connection,
  scope: ToolScope,
  wanted: DocumentQuery,
): NamedDocument[] {
  const exact = namedDocuments(connection, scope, wanted)
  const { kind, name, section, filter: { project, ...filter } = {} } = wanted
  if (exact.length) return exact
  const asked = { name, section, ...filter }
  const inNovel = { kind, ...(project !== undefined && { filter: { project } }) }
  const all = namedDocuments(connection, scope, inNovel)
  const alike = all.filter(({ locator }) => {
    const own: Record<string, string | number | undefined> = {
      name: locator.name,
      section: locator.section,
      ...locator.filter,
    }
    return Object.entries(asked).every(
      ([key, value]) => value === undefined || readAlike(`${own[key] ?? ''}`) === readAlike(`${value}`),
    )
  })
  if (alike.length || !kind?.startsWith('chapter')) return alike
  // "Chapter 3", as authors and models call it, when no title says so.
  const number = numberWanted(name ?? '')
  return number === null ? [] : all.filter(({ locator }) => matchesLocator(locator, { filter: { number } }))
}

/** Whoever has read a document by its whole name may leave some of that out later, and still means the same one. */
const knownByMore = (connection: Connection, scope: ToolScope, wanted: DocumentQuery): string | null =>
  listNamedDocuments(connection, scope).find(({ key }) => {
    const { kind, name, ...more } = queryOfAlias(key)
    return kind !== undefined && name !== undefined && matchesLocator({ kind, name, ...more }, wanted)
  })?.path ?? null

/** From now on these names mean this document. */
export function bindNames(
  connection: Connection,
  scope: ToolScope,
  { path, locator }: DocumentEntry,
  wanted: DocumentQuery,
): void {
  for (const key of new Set([aliasKey(locator), aliasKey(wanted)]))
    observeNamedDocument(connection, scope, { key, path })
}
