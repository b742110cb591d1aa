/*
 * Checks what a page sends and passes it on to the steps of a fork: ask whether it is possible,
 * start, cancel, select. The database is fetched anew for each request, and refusals go back as
 * plain answers.
 */
import { z } from 'zod'
import { MAX_VERSIONS } from '../../../shared/rewriting/index.ts'
import { answer } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { resolveTurnForkAnchor } from './anchor.ts'
import { cancelTurnForkBatch, startTurnFork } from './batches.ts'
import { commitForkSelection } from './selection.ts'

const id = z.string().min(1).max(200)
const address = z.object({ sessionId: id, runId: id, toolInstanceId: id })

export function registerForkHandlers(getDatabase: DatabaseAccessor): void {
  answer('agentTurnForkPreflight', address, async (which) => {
    // Only asks, so it does not wait for words still being typed; start and selection do, and may
    // refuse what passed here.
    const written = await resolveTurnForkAnchor(getDatabase(), which, { isLatest: false })
    return written.ok ? ({ ok: true, anchor: written.anchor } as const) : written
  })
  // The count has no bounds here because startTurnFork pulls it into its range.
  answer(
    'agentTurnForkStart',
    address.extend({
      batchId: id,
      totalCandidateCount: z.int(),
      models: z
        .array(z.object({ providerId: id, modelId: z.string().max(500) }))
        .max(MAX_VERSIONS)
        .optional(),
    }),
    (request, { page }) => startTurnFork(getDatabase(), request, page),
  )
  answer('agentTurnForkCancel', z.object({ batchId: id }), ({ batchId }) => ({
    cancelled: cancelTurnForkBatch(batchId),
  }))
  answer('agentTurnForkSelect', address.extend({ batchId: id, candidateId: id }), (selection) =>
    commitForkSelection(getDatabase(), selection),
  )
}
