import { Code, ConnectError } from '@connectrpc/connect'
import { MetadataFenceViolationSchema, SyncFenceViolationSchema } from '../../../proto/index.ts'

/** Which dataset somebody goes by. The cloud may begin another one, and then all that was known of it is void. */
export interface DatasetFence {
  datasetIncarnation: string
  syncGeneration: number
  gcEpoch: number
}

interface CurrentFields {
  currentDatasetIncarnation: string
  currentSyncGeneration: bigint
  currentGcEpoch: bigint
}

export const fenceOf = (answer: CurrentFields): DatasetFence => ({
  datasetIncarnation: answer.currentDatasetIncarnation,
  syncGeneration: Number(answer.currentSyncGeneration),
  gcEpoch: Number(answer.currentGcEpoch),
})

export const fenceFields = ({ datasetIncarnation, syncGeneration, gcEpoch }: DatasetFence) => ({
  datasetIncarnation,
  syncGeneration: BigInt(syncGeneration),
  gcEpoch: BigInt(gcEpoch),
})

/** The dataset that a refusal names, when the call was refused for going by another one. */
export function violatedFence(error: unknown): DatasetFence | undefined {
  if (!(error instanceof ConnectError) || error.code !== Code.FailedPrecondition) return undefined
  const [violation] = [
    ...error.findDetails(MetadataFenceViolationSchema),
    ...error.findDetails(SyncFenceViolationSchema),
  ]
  return violation && fenceOf(violation)
}
