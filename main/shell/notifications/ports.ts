import { type Connection, definePorts } from '../../runtime/index.ts'

/** What notifications ask of a subject that comes after them; until it connects, nothing has been reviewed. */
interface NotificationPorts {
  /** Whether a review would still read what this one has read. */
  isReviewCurrent(connection: Connection, jobId: string): boolean
}

export const { ports: notificationPorts, connect: connectNotificationPorts } = definePorts<NotificationPorts>(
  { isReviewCurrent: () => false },
)
