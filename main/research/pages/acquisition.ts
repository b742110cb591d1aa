import { createHash } from 'node:crypto'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { requireResearchWrite, type ResearchAuthority } from '../tasks/index.ts'

/** A page as it was found in the end. */
export interface WebPage {
  url: string
  title: string
  text: string
  /** The page says more than was read. */
  sourceTruncated: boolean
}

/** Notes where a book is read on the web, with the first of its pages. */
export function initializeAcquisition(
  connection: Connection,
  authority: ResearchAuthority,
  url: string,
  env: Env = systemEnv,
): void {
  requireResearchWrite(connection, authority)
  connection
    .prepare(
      `INSERT INTO deconstruction_acquisitions
         (task_id, state, original_url, actual_url, next_url, adapter_version, catalog_complete, source_revision_id)
       VALUES (@taskId, 'discovering', @url, @url, @url, 'unidentified', 0, @revisionId)
       ON CONFLICT (task_id) DO UPDATE SET source_revision_id = coalesce(source_revision_id, @revisionId)`,
    )
    .run({ taskId: authority.taskId, url, revisionId: env.uuid() })
}

/**
 * Gives a page its place among those that were read, and answers its id. Where its text is another one than before, nothing
 * counts any longer that was read of the old text.
 */
export function placePage(
  connection: Connection,
  taskId: string,
  { url, title, text, sourceTruncated }: WebPage,
  env: Env = systemEnv,
): string {
  const row = {
    id: env.uuid(),
    taskId,
    url,
    title,
    charCount: text.length,
    contentHash: createHash('sha256').update(text).digest('hex'),
    sourceTruncated: Number(sourceTruncated),
    now: env.now(),
  }
  return connection
    .prepare(
      `INSERT INTO deconstruction_acquired_chapters (id, task_id, ordinal, title, original_url, actual_url, status,
         char_count, content_hash, fetched_at, reading_unit, source_truncated)
       VALUES (@id, @taskId,
         (SELECT coalesce(max(ordinal) + 1, 0) FROM deconstruction_acquired_chapters WHERE task_id = @taskId),
         @title, @url, @url, 'acquired', @charCount, @contentHash, @now, 'page', @sourceTruncated)
       ON CONFLICT (task_id, original_url) DO UPDATE SET status = 'acquired', title = @title, char_count = @charCount,
         content_hash = @contentHash, reading_unit = 'page', source_truncated = @sourceTruncated
       RETURNING id`,
    )
    .pluck()
    .get(row) as string
}

/** A page that can't be read again supports no report: what was read of it counts no longer. */
export function dropPage(connection: Connection, taskId: string, url: string): void {
  connection
    .prepare(
      `UPDATE deconstruction_acquired_chapters SET status = 'skipped'
       WHERE task_id = @taskId AND @url IN (original_url, actual_url)`,
    )
    .run({ taskId, url })
}
