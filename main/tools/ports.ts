import type { ConsistencyReviewReceipt } from '../../shared/review/index.ts'
import { type Connection, definePorts } from '../runtime/index.ts'

interface SettledChapter {
  projectId: string
  chapterId: string
  sessionId: string
  runId: string | null
}

/** What tools ask of subjects that come after them. */
interface ToolPorts {
  /** In the write that settles a chapter: notes that it is to be reviewed. */
  reviewSettledChapter(connection: Connection, chapter: SettledChapter): ConsistencyReviewReceipt
  /** After that write. */
  beginReviews(): void
  /** False for a run that reads a borrowed book: attached files are stored, and nothing of such a book may be. */
  mayReadFiles(connection: Connection, runId: string): boolean
}

export const { ports: toolPorts, connect: connectToolPorts } = definePorts<ToolPorts>({
  reviewSettledChapter: () => ({
    scheduled: false,
    pendingEarlierChapters: 0,
    openFindingsFromCompletedReviews: 0,
  }),
  beginReviews: () => {},
  mayReadFiles: () => true,
})
