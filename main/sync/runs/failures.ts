/*
 * Turns whatever a sync run has thrown into one word of `SyncFailureKind`. Errors of this program
 * are recognised by their class first, then the backend's error details are read, and only then
 * the status code of the call; what matches nothing is 'unknown'. `isLineBroken` rests on the same
 * classification.
 */
import { Code, ConnectError } from '@connectrpc/connect'
import { BACKEND_ERROR_DOMAIN, ErrorInfoSchema } from '../../../proto/index.ts'
import { UnknownNodeKindError } from '../../../shared/document/index.ts'
import type { SyncFailureKind } from '../../../shared/sync/chapter-sync-status.ts'
import { LocalDataWriteError } from '../../runtime/index.ts'

/** Carries the word under which a failure is kept and told. */
export class SyncRunError extends Error {
  override name = 'SyncRunError'
  readonly failure: SyncFailureKind

  constructor(failure: SyncFailureKind, options?: ErrorOptions) {
    super(`Cloud sync failed: ${failure}`, options)
    this.failure = failure
  }
}

/** What there is no room for in the cloud, by the backend's own words. */
const RESOURCE_FAILURES: Readonly<Record<string, SyncFailureKind>> = {
  CLOUD_STORAGE_BYTES: 'storage-limit',
  CLOUD_METADATA_OBJECTS: 'metadata-limit',
  CLOUD_YJS_DOCUMENTS: 'document-limit',
  CLOUD_METADATA_HISTORY: 'history-limit',
  CLOUD_YJS_HISTORY: 'history-limit',
  CLOUD_PAYLOAD_SIZE: 'payload-limit',
  CLOUD_REQUEST_SIZE: 'resource-limit',
}

/**
 * Codes that are not listed here, such as `Code.Internal`, end as 'unknown'.
 */
const STATUS_FAILURES: Partial<Record<Code, SyncFailureKind>> = {
  [Code.DeadlineExceeded]: 'timeout',
  [Code.Canceled]: 'cancelled',
  [Code.Unavailable]: 'network',
  [Code.ResourceExhausted]: 'resource-limit',
  [Code.InvalidArgument]: 'invalid',
  [Code.AlreadyExists]: 'conflict',
  [Code.PermissionDenied]: 'permission',
  [Code.Unauthenticated]: 'permission',
}

export function classifySyncFailure(error: unknown): SyncFailureKind {
  // The wrapper says only that a local write failed, so its cause is classified instead; without a
  // cause the answer is 'unknown'.
  if (error instanceof LocalDataWriteError) return classifySyncFailure(error.cause)
  if (error instanceof SyncRunError) return error.failure
  if (error instanceof UnknownNodeKindError) return 'newer-version'
  // Has to come before the status code: a `ResourceExhausted` with the reason CLOUD_STORAGE_BYTES
  // is 'storage-limit', where the code alone would give 'resource-limit'.
  const resource = classifySyncResourceFailure(error)
  if (resource) return resource
  return (error instanceof ConnectError && STATUS_FAILURES[error.code]) || 'unknown'
}

const LINE_FAILURES: readonly SyncFailureKind[] = ['network', 'timeout', 'cancelled', 'permission']

/** Nothing else would go either, whatever it is. */
export const isLineBroken = (error: unknown): boolean => LINE_FAILURES.includes(classifySyncFailure(error))

export function classifySyncResourceFailure(error: unknown): SyncFailureKind | null {
  if (!(error instanceof ConnectError)) return null
  // An error may carry several details, and the first with a known reason counts. `Object.hasOwn`
  // keeps inherited names such as `constructor` from passing as reasons, which is also why the
  // lookup below cannot miss.
  const reason = error
    .findDetails(ErrorInfoSchema)
    .find((info) => info.domain === BACKEND_ERROR_DOMAIN && Object.hasOwn(RESOURCE_FAILURES, info.reason))
  return reason ? RESOURCE_FAILURES[reason.reason]! : null
}
