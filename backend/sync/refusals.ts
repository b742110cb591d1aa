/*
 * Builds the errors that turn a sync call away, each with a typed detail that a client can read
 * instead of the message. Another dataset gives FailedPrecondition along with the current fence,
 * so the caller learns what to go by; lack of room gives ResourceExhausted with a reason.
 */
import { Code, ConnectError } from '@connectrpc/connect'
import {
  BACKEND_ERROR_DOMAIN,
  ErrorInfoSchema,
  MetadataFenceViolation_Kind as Kind,
  MetadataFenceViolationSchema,
  SyncFenceViolationSchema,
} from '../../proto/index.ts'
import type { Fence } from './copies.ts'

/** The dataset as a request or an answer names it. */
export interface FenceFields {
  datasetIncarnation: string
  syncGeneration: bigint
  gcEpoch: bigint
}

/** Refuses whoever goes by another dataset than the current one. */
export function assertFence(
  current: Fence,
  carried: FenceFields,
  schema: typeof MetadataFenceViolationSchema | typeof SyncFenceViolationSchema,
): void {
  const isSameDataset =
    carried.datasetIncarnation === current.datasetIncarnation &&
    Number(carried.syncGeneration) === current.syncGeneration
  if (isSameDataset && Number(carried.gcEpoch) === current.gcEpoch) return
  // Incarnation and generation are judged before the epoch. A caller at generation 3 while the
  // copy is at 4 gets GENERATION_MISMATCH whatever its epoch; EPOCH_STALE means that only the
  // epoch differs.
  const value = {
    kind: isSameDataset ? Kind.EPOCH_STALE : Kind.GENERATION_MISMATCH,
    ...currentFence(current),
  }
  const message = 'the dataset is another one'
  throw new ConnectError(message, Code.FailedPrecondition, undefined, [{ desc: schema, value }])
}

export const currentFence = ({ datasetIncarnation, syncGeneration, gcEpoch }: Fence) => ({
  currentDatasetIncarnation: datasetIncarnation,
  currentSyncGeneration: BigInt(syncGeneration),
  currentGcEpoch: BigInt(gcEpoch),
})

/** What there is no room for. */
export function noRoom(reason: 'CLOUD_STORAGE_BYTES' | 'CLOUD_PAYLOAD_SIZE'): ConnectError {
  return new ConnectError('there is no room for this', Code.ResourceExhausted, undefined, [
    { desc: ErrorInfoSchema, value: { domain: BACKEND_ERROR_DOMAIN, reason } },
  ])
}
