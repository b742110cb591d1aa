// Each settled chapter is held against all that came before, and what contradicts it is shown beside the prose.
import { connectNovelPorts } from '../../novel/index.ts'
import type { Subsystem } from '../../runtime/index.ts'
import { connectNotificationPorts, connectUpdatePorts } from '../../shell/index.ts'
import { connectToolPorts } from '../../tools/index.ts'
import { recordChapterFindings } from './findings.ts'
import { reviewSettledChapter } from './jobs.ts'
import { ReviewScheduler } from './scheduler.ts'
import { isReviewCurrent } from './status.ts'

export { failureCodeOf } from './execute.ts'
export { listChapterFindings } from './findings.ts'
export { registerFindingHandlers } from './handlers.ts'
export { readChapterReviewStatus } from './status.ts'

/** Of the account that is open. */
let scheduler: ReviewScheduler | undefined
/** There is a chapter to review. */
export const signalConsistencyReviewScheduler = (): void => scheduler?.signal()

connectNovelPorts({ recordChapterFindings })
connectNotificationPorts({ isReviewCurrent })
connectUpdatePorts({ chapterUnderReview: () => scheduler?.chapterInReview })
connectToolPorts({ reviewSettledChapter, beginReviews: signalConsistencyReviewScheduler })

export const consistencySteps = {
  initConsistencyReviewWiring(database) {
    scheduler = new ReviewScheduler(database)
  },
  countPendingReviews: () => Number(scheduler?.chapterInReview !== undefined),
  disposeConsistencyReviewScheduler() {
    scheduler?.dispose()
    scheduler = undefined
  },
} satisfies Subsystem
