/*
 * Answers the requests for a chapter's review status, its report and its beats. They share one
 * schema for the chapter's id, and the database is asked for on each request, not once at
 * registration.
 */
import { z } from 'zod'
import { answer } from '../../ipc/index.ts'
import { accessToWords } from '../../novel/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { readChapterReviewStatus } from '../consistency/index.ts'
import { annotateChapterBeats } from './annotate.ts'
import { buildChapterReport } from './chapter-report.ts'
import { readChapterProse } from './prose.ts'

const chapter = z.object({ chapterId: z.string().min(1).max(200) })

export function registerReportHandlers(getDatabase: DatabaseAccessor): void {
  answer('reviewGetChapterReviewStatus', chapter, async ({ chapterId }) => {
    // The status is judged against the present prose, which has to be awaited before the read
    // below starts.
    const { text } = await readChapterProse(getDatabase(), chapterId)
    return accessToWords(getDatabase).read((db) => readChapterReviewStatus(db, chapterId, text))
  })
  answer('reviewGetChapterReport', chapter, ({ chapterId }) => buildChapterReport(getDatabase(), chapterId))
  answer('reviewAnnotateChapterBeats', chapter, ({ chapterId }) =>
    annotateChapterBeats(getDatabase(), chapterId),
  )
}
