import type { ChapterRevision } from '../../../shared/novel/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { hashChapterContent, requireChapter } from '../chapters/index.ts'
import { createLexicalContentFromPlainText } from '../documents/index.ts'

/** The newest copies always stay, later ones as long as they are recent, and never more than the most. */
export const CHAPTER_REVISION_RETENTION = { recentCount: 10, maxCount: 50 }
export const CHAPTER_REVISION_WINDOW_MS = 7 * 86_400_000

/** Why a copy was taken. */
export type RevisionSource =
  /** Before the first text that a run of the assistant writes: what the author had. */
  | 'agent_run'
  /** Before any later text of the same run. */
  | 'agent_write'
  | 'restore'
  /** The first version of a sample chapter. */
  | 'sample'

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

/** Earlier texts of a chapter, the newest first. */
export function listChapterRevisions(connection: Connection, chapterId: string): ChapterRevision[] {
  return connection
    .prepare(
      `SELECT id, chapter_id AS chapterId, project_id AS projectId, source, title,
         coalesce(plain_text, '') AS plainText, created_at AS createdAt
       FROM chapter_revisions WHERE chapter_id = ? ORDER BY created_at DESC, id DESC`,
    )
    .all(chapterId) as ChapterRevision[]
}

/**
 * Copies a chapter as its row has it, in the transaction that is about to write over the text. The row lags
 * behind the typing: call `storeLiveBody` before, and expect the revision that it answers in the write.
 */
export function snapshotChapterRevision(
  connection: Connection,
  chapterId: string,
  source: RevisionSource,
  env: Env = systemEnv,
): ChapterRevision {
  const { projectId, title, content, plainText, outlineSummary } = requireChapter(connection, chapterId)
  const revision = { id: env.uuid(), chapterId, projectId, source, title, plainText, createdAt: env.now() }
  connection
    .prepare(
      `INSERT INTO chapter_revisions (
         id, chapter_id, project_id, source, title, content, plain_text, outline_summary, created_at
       ) VALUES (@id, @chapterId, @projectId, @source, @title, @content, @plainText, @outlineSummary, @createdAt)`,
    )
    .run({ ...revision, content, outlineSummary })
  pruneChapterRevisions(connection, chapterId, revision.createdAt, revision.id)
  return revision
}

/**
 * Deletes the copies that a chapter no longer keeps. What the author had before the assistant came goes last:
 * fifty writes of one run would push it out otherwise.
 */
export function pruneChapterRevisions(
  connection: Connection,
  chapterId: string,
  now: number,
  keepRevisionId = '',
): void {
  const { recentCount, maxCount } = CHAPTER_REVISION_RETENTION
  const ranked = connection
    .prepare(
      `SELECT id, source, created_at AS createdAt FROM chapter_revisions WHERE chapter_id = ?
       ORDER BY id = ? DESC, created_at DESC, id DESC`,
    )
    .all(chapterId, keepRevisionId) as { id: string; source: string; createdAt: number }[]
  const older = ranked.slice(recentCount)
  const isAuthorsOwn = ({ source }: { source: string }) => source === 'agent_run'
  const survivors = [
    ...ranked.slice(0, recentCount),
    ...older.filter(isAuthorsOwn),
    ...older.filter(
      (revision) => !isAuthorsOwn(revision) && revision.createdAt >= now - CHAPTER_REVISION_WINDOW_MS,
    ),
  ].slice(0, maxCount)
  const kept = new Set(survivors.map(({ id }) => id))
  const remove = connection.prepare('DELETE FROM chapter_revisions WHERE id = ?')
  for (const { id } of ranked) if (!kept.has(id)) remove.run(id)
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
