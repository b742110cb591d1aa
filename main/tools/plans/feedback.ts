import { listRecentUnsyncedChaptersBefore, readDanglingLedgerForChapter } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { findPlannedChapter } from './names.ts'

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
  const order = first && findPlannedChapter(connection, projectId, first)?.orderIndex
  const unsettled = order ? listRecentUnsyncedChaptersBefore(connection, projectId, order) : []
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
