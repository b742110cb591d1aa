// Chapters that an earlier version has written by itself, one after another: what came of them.
import { connectReviewPorts } from '../../review/index.ts'
import { projectHostedNotification } from './notification.ts'
import { findHostedBatch } from './overview.ts'

export { registerHostedBatchHandlers } from './handlers.ts'

connectReviewPorts({ findHostedBatch, projectHostedNotification })
