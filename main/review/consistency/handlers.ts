/*
 * Answers the windows' requests to list a chapter's issues, sum up a project's and change the
 * status of one. Inputs are checked by schema before the database is reached through read or write
 * access.
 */
import { z } from 'zod'
import { FINDING_STATUSES } from '../../../shared/review/index.ts'
import { answer, broadcastToAllWindows } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import { listChapterFindings, listProjectFindingSummaries, updateFindingStatus } from './findings.ts'

const id = z.string().min(1).max(200)

export function registerFindingHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  answer('consistencyListFindings', z.object({ chapterId: id }), ({ chapterId }) =>
    read((db) => listChapterFindings(db, chapterId)),
  )
  answer('consistencyListProjectFindingSummaries', z.object({ projectId: id }), ({ projectId }) =>
    read((db) => listProjectFindingSummaries(db, projectId)),
  )
  answer(
    'consistencyUpdateFindingStatus',
    z.object({ findingId: id, status: z.enum(FINDING_STATUSES) }),
    async ({ findingId, status }) => {
      const finding = await write((db) => updateFindingStatus(db, findingId, status))
      const { projectId, chapterId, chapterContentHash: reviewInputHash } = finding
      // Sent after the write has finished, so a window that reloads on it reads the new status. A
      // refused update throws before this and announces nothing.
      broadcastToAllWindows('consistencyFindingsUpdated', { projectId, chapterId, reviewInputHash })
      return finding
    },
  )
}
