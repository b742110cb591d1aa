/*
 * Answers two requests of pages for hosted batches, one by batch and one by novel, each within a
 * read of the database. Both pass what they find through forDisplay, which trims it for the page.
 */
import { z } from 'zod'
import type { HostedBatchOverview } from '../../../shared/sync/hosted-batches.ts'
import { answer } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor, systemEnv } from '../../runtime/index.ts'
import { getHostedBatchOverview, getProjectActiveOrRecentHostedBatch } from './overview.ts'

export const HOSTED_BATCH_DISPLAY_ATTEMPT_LIMIT = 5

const id = z.string().min(1).max(128)

export function registerHostedBatchHandlers(getDatabase: DatabaseAccessor): void {
  const { read } = accessTo(getDatabase)
  answer('hostedBatchGetOverviewByBatch', z.strictObject({ batchId: id }), ({ batchId }) =>
    read((connection) => forDisplay(getHostedBatchOverview(connection, batchId))),
  )
  answer('hostedBatchGetProjectBatch', z.strictObject({ projectId: id }), ({ projectId }) =>
    read((connection) =>
      forDisplay(getProjectActiveOrRecentHostedBatch(connection, projectId, systemEnv.now())),
    ),
  )
}

/**
 * The attempts come in ascending order, so the slice keeps the newest: of seven, the last five
 * stay while attemptCount still says 7. A null overview passes through.
 */
const forDisplay = (overview: HostedBatchOverview | null): HostedBatchOverview | null =>
  overview && {
    ...overview,
    units: overview.units.map((unit) => ({
      ...unit,
      attempts: unit.attempts.slice(-HOSTED_BATCH_DISPLAY_ATTEMPT_LIMIT),
    })),
  }
