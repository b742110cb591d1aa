/*
 * Finds exact words in the documents of a folder, and reads single documents page by page. Both
 * look up the documents in the database first and then read their texts through each document's
 * family. Both hand out cursors bound to the revisions of what was read, since an offset means
 * nothing in a text that has changed.
 */
import { digestOf, DocumentError } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import type { DocumentText } from '../family.ts'
import { type NamedDocument, namedDocuments } from '../named.ts'
import { readDocumentWindow } from '../window.ts'
import { createDocumentReadCursor, cursorAt, cursorOffset, parseDocumentReadCursor } from './cursors.ts'
import { assertDocumentSession, listDirectory, type ListingRequest } from './listing.ts'

/**
 * Counted on both sides of a hit: a query of 5 characters found at 100 gives the excerpt from 20
 * to 185.
 */
const AROUND_HIT = 80
/**
 * Caps how much of a long query is repeated, so an excerpt has at most 80 + 200 + 80 = 360
 * characters.
 */
const LONGEST_HIT = 200
/**
 * Limits one page, not the whole search.
 */
const MAX_HITS = 30

interface SearchRequest extends ListingRequest {
  contentQuery: string
}

/** Where exactly these words stand in the documents of a folder. */
export async function searchAgentDocuments(scope: ToolScope, request: SearchRequest) {
  const { directory, contentQuery: query, titleQuery, kind, cursor, limit = 10 } = request
  if (directory === undefined)
    throw new DocumentError('DIRECTORY_REQUIRED', 'Content search requires a registered document directory.')
  const entries = scope.database.read((connection) => listDirectory(connection, scope, request))
  // Folders have no document and drop out. From here on, documents and texts are matched by index,
  // so their order must stay the same.
  const documents = entries.flatMap(({ document }) => document ?? [])
  // Subfolders aren't searched, so a folder that holds nothing else is refused. If the filters
  // leave no entries at all, the result is just empty.
  if (entries.length > 0 && documents.length === 0)
    throw new DocumentError(
      'DIRECTORY_REQUIRED',
      'Choose a returned document directory to search its contents.',
    )
  // Holds whatever decides the hits and their order. The limit isn't part of it, so it may differ
  // from page to page.
  const bindingOf = (texts: readonly DocumentText[]) =>
    digestOf([
      'search',
      directory,
      query,
      titleQuery ?? null,
      kind ?? null,
      texts.map(({ revision }, index) => [documents[index]!.path, revision]),
    ])
  const texts = await readAll(scope, documents)
  const binding = bindingOf(texts)
  const offset = cursorOffset(cursor, binding)
  const size = Math.min(limit, MAX_HITS)
  // Every page collects all hits anew, by document and then by position, and cuts its part out
  // below.
  const found = texts.flatMap(({ text, revision }, index) =>
    placesOf(text, query).map((at) => ({
      path: documents[index]!.path,
      revision,
      offset: at,
      excerpt: text.slice(
        Math.max(0, at - AROUND_HIT),
        at + Math.min(query.length, LONGEST_HIT) + AROUND_HIT,
      ),
    })),
  )
  // Somebody may have written while the texts were read one after the other.
  if (bindingOf(await readAll(scope, documents)) !== binding)
    throw new DocumentError('STALE_CURSOR', 'Documents changed during search. Start a fresh search.')
  const end = offset + size
  return {
    items: found.slice(offset, end),
    nextCursor: end < found.length ? cursorAt(binding, end) : null,
  }
}

async function readAll(scope: ToolScope, documents: readonly NamedDocument[]): Promise<DocumentText[]> {
  const texts: DocumentText[] = []
  for (const { family, path } of documents) texts.push(await family.read(scope, path))
  return texts
}

/** Behind one another, never within. */
function placesOf(text: string, query: string): number[] {
  // In "aaaa" the query "aa" is found at 0 and 2, not at 1.
  const places: number[] = []
  for (let at = text.indexOf(query); at >= 0; at = text.indexOf(query, at + query.length)) places.push(at)
  return places
}

interface PageRequest {
  path?: string
  cursor?: string
  offset?: number
  limit?: number
}

/** A page of one document, by its address or by the cursor of the page before. */
export async function readAgentDocument(scope: ToolScope, { cursor, ...asked }: PageRequest) {
  // The cursor brings its own path, offset and limit, so the next page keeps the size of the one
  // before. Other values beside it are refused unless they are undefined.
  if (cursor !== undefined && Object.values(asked).some((value) => value !== undefined))
    throw new DocumentError('INVALID_CURSOR', 'Pass only nextCursor for the next page.')
  const known = cursor === undefined ? undefined : parseDocumentReadCursor(cursor, scope)
  const { path, offset = 0, limit = 8000 } = known ?? asked
  if (path === undefined)
    throw new DocumentError('DOCUMENT_PATH_REQUIRED', 'Pass a document path or nextCursor.')
  // A path is read only if it is among the documents named for this scope.
  const document = scope.database.read((connection) => {
    assertDocumentSession(connection, scope)
    return namedDocuments(connection, scope).find((one) => one.path === path)
  })
  if (!document)
    throw new DocumentError('DOCUMENT_NOT_FOUND', 'Use a document reference returned by find_documents.')
  const { text, revision } = await document.family.read(scope, path)
  // The offset was counted in the earlier text and could skip or repeat passages in a new one.
  if (known && known.revision !== revision)
    throw new DocumentError('STALE_CURSOR', 'Document changed. Read the first page again.')
  const page = readDocumentWindow(text, offset, limit)
  const { nextOffset } = page
  return {
    path,
    title: document.locator.name,
    kind: document.locator.kind,
    revision,
    ...page,
    nextCursor:
      nextOffset === null
        ? null
        : createDocumentReadCursor(scope, { path, revision, offset: nextOffset, limit }),
  }
}
