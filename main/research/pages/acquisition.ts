import { createHash } from 'node:crypto'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import {
  isSameAddress,
  requireResearchWrite,
  type ResearchAuthority,
  verifiedResearchSpans,
} from '../tasks/index.ts'
import { readPageText } from './held-pages.ts'

/** A page as it was found in the end. */
export interface WebPage {
  requestedUrl: string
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

interface PlacedPage {
  id: string
  requested: string
  found: string
  contentHash: string
  wasRead: number
}

const listPages = (connection: Connection, taskId: string): PlacedPage[] =>
  connection
    .prepare(
      `SELECT id, original_url AS requested, coalesce(actual_url, original_url) AS found,
         content_hash AS contentHash,
         id IN (SELECT chapter_id FROM research_read_spans WHERE task_id = @taskId) AS wasRead
       FROM deconstruction_acquired_chapters WHERE task_id = @taskId`,
    )
    .all({ taskId }) as PlacedPage[]

/**
 * Gives a page its place among those that were read. Where its text is another one than before, nothing counts any longer that
 * was read of the old text: then it `hasChanged`. What stood at an address that leads elsewhere now is gone.
 */
export function placePage(
  connection: Connection,
  taskId: string,
  { requestedUrl, url, title, text, sourceTruncated }: WebPage,
  env: Env = systemEnv,
): { chapterId: string; hasChanged: boolean } {
  const pages = listPages(connection, taskId)
  const asked = pages.filter(({ requested }) => isSameAddress(requested, requestedUrl))
  const known = pages.find(({ found }) => isSameAddress(found, url)) ?? asked[0]
  for (const { id } of asked) if (id !== known?.id) skipPage(connection, id)
  const row = {
    id: known?.id ?? env.uuid(),
    taskId,
    requestedUrl,
    url,
    title,
    charCount: text.length,
    contentHash: createHash('sha256').update(text).digest('hex'),
    sourceTruncated: Number(sourceTruncated),
    now: env.now(),
  }
  connection
    .prepare(
      known
        ? `UPDATE deconstruction_acquired_chapters SET status = 'acquired', title = @title, actual_url = @url,
             char_count = @charCount, content_hash = @contentHash, reading_unit = 'page', source_truncated = @sourceTruncated
           WHERE id = @id`
        : `INSERT INTO deconstruction_acquired_chapters (id, task_id, ordinal, title, original_url, actual_url, status,
             char_count, content_hash, fetched_at, reading_unit, source_truncated)
           VALUES (@id, @taskId,
             (SELECT coalesce(max(ordinal) + 1, 0) FROM deconstruction_acquired_chapters WHERE task_id = @taskId),
             @title, @requestedUrl, @url, 'acquired', @charCount, @contentHash, @now, 'page', @sourceTruncated)`,
    )
    .run(row)
  return {
    chapterId: row.id,
    hasChanged: known?.wasRead === 1 && known.contentHash !== row.contentHash,
  }
}

/**
 * A page that can't be read again supports no report once its text is in memory no more: what was read of it counts no longer.
 * One yet to be read stays so.
 */
export function dropPage(connection: Connection, taskId: string, url: string): void {
  for (const { id, requested, found, wasRead } of listPages(connection, taskId)) {
    const isMeant = isSameAddress(requested, url) || isSameAddress(found, url)
    if (wasRead && isMeant && readPageText(id) === undefined) skipPage(connection, id)
  }
}

const skipPage = (connection: Connection, id: string): void =>
  void connection
    .prepare("UPDATE deconstruction_acquired_chapters SET status = 'skipped' WHERE id = ?")
    .run(id)

/** Of what was read, the pages whose text is in memory no more. */
export const listLostPages = (
  connection: Connection,
  authority: ResearchAuthority,
): { title: string; url: string }[] => {
  const read = new Set(verifiedResearchSpans(connection, authority).map(({ chapterId }) => chapterId))
  const pages = connection
    .prepare(
      `SELECT id, title, original_url AS url FROM deconstruction_acquired_chapters
       WHERE task_id = ? AND status = 'acquired' ORDER BY ordinal`,
    )
    .all(authority.taskId) as { id: string; title: string; url: string }[]
  return pages
    .filter(({ id }) => read.has(id) && readPageText(id) === undefined)
    .map(({ title, url }) => ({ title, url }))
}
