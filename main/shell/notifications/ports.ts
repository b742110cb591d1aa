import { type Connection, definePorts } from '../../runtime/index.ts'

interface ReviewedChapter {
  jobId: string
  projectId: string
  chapterId: string
  reviewInputHash: string
}

/** What notifications ask of a subject that comes after them; until it connects, nothing has been reviewed. */
interface NotificationPorts {
  /** Whether a review would still read what this one has read. */
  isReviewCurrent(connection: Connection, review: ReviewedChapter): boolean
}

export const { ports: notificationPorts, connect: connectNotificationPorts } = definePorts<NotificationPorts>(
  { isReviewCurrent: () => false },
)
