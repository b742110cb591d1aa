/*
 * Turns the chapter reference that a model gives into that chapter's row within the project. An id
 * without a row there ends in an INVALID_REFERENCE error, so callers can use the row without
 * checking it.
 */
import { DocumentError, type HandleScope, resolveMention } from '../../assistant/calls/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { type ChapterAnchorRow, findChapterAnchorRow } from '../../story/index.ts'

/** The chapter before which the model wants to know something. */
export function resolveChapter(
  connection: Connection,
  scope: HandleScope,
  projectId: string,
  ref: string,
): ChapterAnchorRow {
  const chapterId = resolveMention(connection, scope, ref, 'chapter')
  const chapter = findChapterAnchorRow(connection, projectId, chapterId)
  if (!chapter) throw new DocumentError('INVALID_REFERENCE', 'The chapter is unavailable in this novel.')
  return chapter
}
