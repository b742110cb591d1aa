import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { hashChapterContent, requireChapter } from '../chapters/index.ts'
import { createLexicalContentFromPlainText } from '../documents/index.ts'
import { snapshotChapterRevision } from './copies.ts'

export class RevisionNotFoundError extends Error {
  override name = 'RevisionNotFoundError'
  readonly revisionId: string

  constructor(revisionId: string) {
    super(`Chapter revision does not exist: ${revisionId}`)
    this.revisionId = revisionId
  }
}

/** The chapter no longer reads as whoever wants to undo a write had left it. */
export class RevisionRestoreConflictError extends Error {
  override name = 'RevisionRestoreConflictError'
  readonly chapterId: string

  constructor(chapterId: string) {
    super(`Chapter ${chapterId} changed after the write`)
    this.chapterId = chapterId
  }
}

/** A copy as a restore needs it. */
interface RevisionBody {
  chapterId: string
  /** In the editor's own form: the plain text knows no headings and has a blank line after each paragraph. */
  content: string
  plainText: string
  title: string
  outlineSummary: string
}

export function readRevision(connection: Connection, revisionId: string): RevisionBody {
  const revision = connection
    .prepare(
      `SELECT chapter_id AS chapterId, title, content, coalesce(plain_text, '') AS plainText,
         coalesce(outline_summary, '') AS outlineSummary
       FROM chapter_revisions WHERE id = ?`,
    )
    .get(revisionId) as RevisionBody | undefined
  if (!revision) throw new RevisionNotFoundError(revisionId)
  return { ...revision, content: revision.content || createLexicalContentFromPlainText(revision.plainText) }
}

/**
 * Copies the chapter as it is before `revision` replaces its text, and answers the title and plan that it gets.
 * When this undoes a write of the assistant's, only the text goes back. With `contentHash` it is refused unless the
 * chapter still reads as that write left it.
 */
export function prepareRevisionRestore(
  connection: Connection,
  revision: RevisionBody,
  { contentHash, isUndo = contentHash !== undefined }: { contentHash?: string; isUndo?: boolean } = {},
  env: Env = systemEnv,
): { title: string; outlineSummary: string } {
  const current = requireChapter(connection, revision.chapterId)
  if (contentHash !== undefined && hashChapterContent(current.plainText) !== contentHash) {
    throw new RevisionRestoreConflictError(current.id)
  }
  snapshotChapterRevision(connection, current.id, 'restore', env)
  const { title, outlineSummary } = isUndo ? current : revision
  return { title, outlineSummary }
}
