import { listRecentUnsyncedChaptersBefore, readDanglingLedgerForChapter } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { findChapterAnchorRow } from '../../story/index.ts'

const MAX_DANGLING_CHAPTERS = 5

/**
 * What the story record lacks before these chapters are written: whoever writes on without it contradicts the book. Chapters
 * are named as the author names them.
 */
export function planSubmissionFeedback(
  connection: Connection,
  projectId: string,
  chapterIds: readonly string[],
) {
  const [first] = chapterIds
  const place = first ? findChapterAnchorRow(connection, projectId, first) : null
  const unsettled = place ? listRecentUnsyncedChaptersBefore(connection, projectId, place) : []
  const dangling = chapterIds
    .flatMap((id) => readDanglingLedgerForChapter(connection, projectId, id) ?? [])
    .slice(0, MAX_DANGLING_CHAPTERS)
  return {
    ...(unsettled.length && {
      priorUnsyncedChapters: unsettled.map(({ orderIndex: number, title, syncState }) => ({
        number,
        title,
        syncState,
      })),
    }),
    ...(dangling.length && {
      danglingLedger: dangling.map(({ orderIndex: number, title, reason, recordCount, stateSamples }) => ({
        number,
        title,
        reason,
        recordCount,
        stateSamples,
      })),
    }),
  }
}
