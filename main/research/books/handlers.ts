/*
 * Takes the messages that pages send about books, checks each against a zod schema and passes it
 * on. Plain lookups get a connection from read, and staging, cancelling and committing share a
 * single ReferenceImportService. What a page brings is kept under the id of that page, which comes
 * from the sender and not from the message.
 */
import { z } from 'zod'
import { BOOK_AUTHOR_MAX_CHARS, BOOK_TITLE_MAX_CHARS } from '../../../shared/research/index.ts'
import { answer, type Page } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import { areLongWordsStored, areWordsOwn } from '../material/own-words.ts'
import { listResearchCatalog } from './catalogue.ts'
import { ReferenceImportService } from './import-service.ts'
import { getReferenceSource, listReferenceSources } from './library.ts'
import { discardReferenceStage } from './staging.ts'

const id = z.string().min(1).max(200)
/**
 * Any whole number passes here as a limit. listReferenceSources brings it into its range, so 500
 * gives at most 100 books.
 */
const paged = { cursor: id.optional(), limit: z.number().int().optional() }

export function registerBookHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  const imports = new ReferenceImportService(getDatabase)
  const watched = new Set<string>()
  /** What a page has brought, and its author has not taken in, goes with the page. */
  const watch = (page: Page) => {
    // This runs for every file that is staged. Without it a page that brings three files would
    // register three callbacks.
    if (watched.has(page.id)) return
    watched.add(page.id)
    page.onGone(() => {
      watched.delete(page.id)
      imports.releaseOwner(page.id)
    })
  }
  answer('referenceSourceList', z.object(paged).optional(), (page) =>
    read((db) => listReferenceSources(db, page ?? undefined)),
  )
  answer('referenceSourceGet', z.object({ revisionId: id }), ({ revisionId }) =>
    read((db) => getReferenceSource(db, revisionId)),
  )
  answer(
    'researchWordsStored',
    z.object({ sessionId: id, isAboutBook: z.boolean(), revisionIds: z.array(id) }),
    (message) => read((db) => areLongWordsStored(db, message)),
  )
  answer(
    'researchWordsOwn',
    z.object({ sessionId: id, revisionIds: z.array(id), words: z.string() }),
    (message) => areWordsOwn(getDatabase(), message),
  )
  answer(
    'referenceSourceStage',
    z.object({
      kind: z.literal('file'),
      name: z.string().min(1).max(1000),
      bytes: z.instanceof(Uint8Array),
      requestId: id,
    }),
    ({ name, bytes, requestId }, { page }) => {
      // Comes before the staging, so a page that goes while its file is still being parsed has
      // that import aborted as well.
      watch(page)
      return imports.stage(page.id, requestId, { name, bytes })
    },
  )
  answer('referenceSourceCancelStage', z.object({ requestId: id }), ({ requestId }, { page }) =>
    imports.cancel(page.id, requestId),
  )
  answer('referenceSourceDiscardStage', z.object({ stagingId: id }), ({ stagingId }, { page }) =>
    write((db) => discardReferenceStage(db, stagingId, page.id)),
  )
  // The title is trimmed before it is measured, so one of nothing but spaces is refused. The
  // author of the book may stay empty.
  answer(
    'referenceSourceCommit',
    z.object({
      stagingId: id,
      title: z.string().trim().min(1).max(BOOK_TITLE_MAX_CHARS),
      bookAuthor: z.string().trim().max(BOOK_AUTHOR_MAX_CHARS),
      reattachRevisionId: id.optional(),
    }),
    (input, { page }) => imports.commit(page.id, input),
  )
  answer(
    'researchCatalogList',
    z.object({ ...paged, kind: z.enum(['source', 'report']), query: z.string().max(1000).optional() }),
    (input) => read((db) => listResearchCatalog(db, input)),
  )
}
