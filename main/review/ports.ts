import { type Connection, definePorts } from '../runtime/index.ts'

/** What reviews ask of chapters that an earlier version has written by itself, which come after them. */
interface ReviewPorts {
  /** The batch that has written the chapter in this run; null for any other run. */
  findHostedBatch(connection: Connection, chapter: { chapterId: string; runId: string }): string | null
  /** Tells of a finished review in its batch's notification. False when that tells nothing of it. */
  projectHostedNotification(connection: Connection, batchId: string, now: number): boolean
}

export const { ports: reviewPorts, connect: connectReviewPorts } = definePorts<ReviewPorts>({
  findHostedBatch: () => null,
  projectHostedNotification: () => false,
})
