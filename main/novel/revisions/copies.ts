import type { ChapterRevision } from '../../../shared/novel/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'

/** The newest copies always stay, later ones as long as they are recent, and never more than the most. */
export const CHAPTER_REVISION_RETENTION = { recentCount: 10, maxCount: 50 }
export const CHAPTER_REVISION_WINDOW_MS = 7 * 86_400_000

/** Why a copy was taken. */
export type RevisionSource =
  /** Before the first text that a run of the assistant writes: what the author had. */
  | 'agent_run'
  /** Before any later text of the same run. */
  | 'agent_write'
  /** Before the author took a large part of the text away. */
  | 'cut'
  | 'restore'
  /** The first version of a sample chapter. */
  | 'sample'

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
  const chapter = connection
    .prepare(
      `SELECT project_id AS projectId, title, coalesce(content, '') AS content, coalesce(plain_text, '') AS plainText,
         coalesce(outline_summary, '') AS outlineSummary
       FROM chapters WHERE id = ? AND deleted_at IS NULL`,
    )
    .get(chapterId) as
    | Record<'projectId' | 'title' | 'content' | 'plainText' | 'outlineSummary', string>
    | undefined
  if (!chapter) throw new Error(`Chapter does not exist: ${chapterId}`)
  const { projectId, title, content, plainText, outlineSummary } = chapter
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
 * Deletes the copies that a chapter no longer keeps. What the author had before the assistant came, or before a slip of their
 * own, goes last: fifty writes of one run would push it out otherwise.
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
  const isAuthorsOwn = ({ source }: { source: string }) => source === 'agent_run' || source === 'cut'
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
