/*
 * Takes a parsed file from preview to stored book. Staging keeps the text in memory and writes a
 * row with the same id and owner, and a commit of a new book needs both. The commit then either
 * writes a new revision or, when a revision to reattach is named, checks that the text is the same
 * and writes no second one. Both ways end by noting the revision on the stage row, which is what
 * later calls with that staging id are answered from.
 */
import type {
  ReferenceCommit,
  ReferencePreview,
  ReferenceSourceSummary,
} from '../../../shared/research/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import type { ParsedReferenceDocument } from '../../novel/manuscripts/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import {
  clearImportMaterials,
  readImportMaterial,
  releaseImportMaterial,
  retainImportMaterial,
} from './held-texts.ts'
import { getReferenceSource, writeReferenceRevision } from './library.ts'

// A file is staged, its author looks at the chapters, and then it is taken in. A stage has a row, which ties the revision to
// the text in memory; afterwards it is the receipt by which the same request again gives the same book.

const DAY_MS = 24 * 60 * 60 * 1000
const EXCERPT_CHARS = 160

interface StagedFile {
  stagingId: string
  ownerId: string
  name: string
  document: ParsedReferenceDocument
}

/** Null when memory has no room for the text. */
export function stageReferenceSource(
  connection: Connection,
  { stagingId, ownerId, name, document }: StagedFile,
  env: Env = systemEnv,
): ReferencePreview | null {
  // One reading of the clock serves both the sweep and the new row.
  const now = env.now()
  // Rows that were never committed go after a day. The comparison is strict, so a row that is
  // exactly one day old stays. Committed rows are receipts and aren't touched.
  connection
    .prepare('DELETE FROM reference_import_stages WHERE committed_revision_id IS NULL AND created_at < ?')
    .run(now - DAY_MS)
  // This comes before the insert, so a text that finds no room leaves no row behind.
  if (!retainImportMaterial(stagingId, ownerId, document)) return null
  connection
    .prepare('INSERT INTO reference_import_stages (id, owner_id, name, created_at) VALUES (?, ?, ?, ?)')
    .run(stagingId, ownerId, name, now)
  const { format, structure, chapters, title, author } = document
  const known = findKnownRevision(connection, document)
  // Lengths are those of JavaScript strings, in UTF-16 units. A body of 500 gives a charCount of
  // 500 and an excerpt of 160; a shorter body is its own excerpt. Title, author and known revision
  // are left out when there are none, instead of being sent empty.
  return {
    stagingId,
    format,
    structure,
    charCount: chapters.reduce((sum, { body }) => sum + body.length, 0),
    chapters: chapters.map(({ title, body }, ordinal) => ({
      ordinal,
      title,
      charCount: body.length,
      excerpt: body.slice(0, EXCERPT_CHARS),
    })),
    ...(title && { title }),
    ...(author && { bookAuthor: author }),
    ...(known && { known }),
  }
}

/** Whether an earlier version has taken in books like this one: it knows them by the text that it made of them. */
export function mayBeOfEarlierVersion(connection: Connection, document: ParsedReferenceDocument): boolean {
  // Matches on format alone, with any other parser version; neither the hash nor the structure is
  // compared, as another parser may have made another text of the same file.
  const earlier = connection.prepare(
    `SELECT 1 FROM reference_source_revisions r JOIN reference_sources s ON s.id = r.source_id
     WHERE s.deleted_at IS NULL AND r.acquisition_json IS NULL AND r.parser_version <> ? AND r.format = ?`,
  )
  const isFound = earlier.get(document.parserVersion, document.format) !== undefined
  // An exact match rules it out. With a stored EPUB of parser 1 and a document of parser 2 the
  // answer is true, until the same text has been taken in with parser 2 as well.
  return isFound && !findKnownRevision(connection, document)
}

/** The book with exactly this text, as its author has named it last. */
export function findKnownRevision(
  connection: Connection,
  { contentHash, parserVersion, format, structure }: ParsedReferenceDocument,
): ReferencePreview['known'] {
  // All four values have to agree, as the hash alone doesn't tell which parser or chapter
  // structure it belongs to. The check of deleted_at can't be dropped: a finished deletion keeps
  // the revision rows and sets their acquisition_json to null.
  return connection
    .prepare(
      `SELECT r.id AS revisionId, r.title, r.book_author AS bookAuthor
       FROM reference_source_revisions r JOIN reference_sources s ON s.id = r.source_id
       WHERE s.deleted_at IS NULL AND r.acquisition_json IS NULL AND r.content_hash = ? AND r.parser_version = ?
         AND r.format = ? AND r.structure = ?
       ORDER BY r.created_at DESC LIMIT 1`,
    )
    .get(contentHash, parserVersion, format, structure) as ReferencePreview['known']
}

/** Deletes what was staged and not taken in. */
export function clearReferenceStages(connection: Connection): void {
  clearImportMaterials()
  connection.prepare('DELETE FROM reference_import_stages WHERE committed_revision_id IS NULL').run()
}

/**
 * The owner has to match and the stage must be uncommitted. Otherwise no row changes, and the text
 * in memory is left alone too, so a second call does nothing.
 */
export function discardReferenceStage(connection: Connection, stagingId: string, ownerId: string): void {
  const { changes } = connection
    .prepare(
      'DELETE FROM reference_import_stages WHERE id = ? AND owner_id = ? AND committed_revision_id IS NULL',
    )
    .run(stagingId, ownerId)
  if (changes > 0) releaseImportMaterial(stagingId, ownerId)
}

/** Call it in a write, and `completeImportMaterial` after it. */
export function commitReferenceSource(
  connection: Connection,
  { stagingId, ownerId, title, bookAuthor, reattachRevisionId }: ReferenceCommit & { ownerId: string },
): ReferenceSourceSummary {
  const stage = connection
    .prepare(
      'SELECT committed_revision_id AS revisionId FROM reference_import_stages WHERE id = ? AND owner_id = ?',
    )
    .get(stagingId, ownerId) as { revisionId: string | null } | undefined
  const isCalled = (source: ReferenceSourceSummary) =>
    source.title === title && source.bookAuthor === bookAuthor
  // A repeated request is answered before the text is looked for, so it doesn't depend on memory.
  // It has to carry the same title and author, and a reattachment has to name the revision that
  // was committed; anything else is a conflict.
  if (stage?.revisionId) {
    const committed = getReferenceSource(connection, stage.revisionId)
    const isSame = !reattachRevisionId || reattachRevisionId === stage.revisionId
    return committed && isSame && isCalled(committed)
      ? committed
      : refuse('Reference import has already been committed.')
  }
  const document = readImportMaterial(stagingId, ownerId)
  if (!stage || !document) return refuse('Reference import is unavailable. Select the file again.')
  // The new revision gets titles and lengths in place of the chapter bodies: a body of 1200
  // becomes a charCount of 1200.
  const revisionId = reattachRevisionId
    ? requireSameText(connection, reattachRevisionId, document, isCalled)
    : writeReferenceRevision(connection, {
        title,
        bookAuthor,
        document: {
          ...document,
          chapters: document.chapters.map((chapter) => ({
            title: chapter.title,
            charCount: chapter.body.length,
          })),
        },
      })
  // Belongs in the same write as the revision. If only the revision were stored, a repeat would
  // find no receipt and could write the book twice.
  connection
    .prepare('UPDATE reference_import_stages SET committed_revision_id = ? WHERE id = ?')
    .run(revisionId, stagingId)
  return getReferenceSource(connection, revisionId)!
}

/**
 * Answers the id it was given, or throws. Title and author have to agree with the stored ones too,
 * so a reattachment can't rename a book.
 */
function requireSameText(
  connection: Connection,
  revisionId: string,
  document: ParsedReferenceDocument,
  isCalled: (source: ReferenceSourceSummary) => boolean,
): string {
  const source = getReferenceSource(connection, revisionId)
  if (!source || source.deletionPending) return refuse('The original material is unavailable.')
  const { contentHash, parserVersion, format, structure } = source
  const isSame =
    contentHash === document.contentHash &&
    parserVersion === document.parserVersion &&
    format === document.format &&
    structure === document.structure &&
    isCalled(source)
  if (isSame) return revisionId
  return refuse(
    'The selected material does not match the original revision. Select the same file and chapter boundaries.',
  )
}

/**
 * The return type `never` lets callers write `return refuse(…)`, after which TypeScript knows that
 * the stage and the document are there.
 */
function refuse(message: string): never {
  throw new AppIpcError('CONFLICT', message)
}
