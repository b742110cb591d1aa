import { parsedRecord } from '../json.ts'

/** The only shape in which the failure of a request leaves the main process. */
export interface SerializedIpcError {
  code: string
  message: string
  details?: unknown
  /** The message was written for the author and is shown as it stands. */
  forAuthor?: true
}

/** Why the disk or the database takes nothing, as far as an author can do something about it. */
export type StorageTrouble = 'full' | 'read-only' | 'damaged'

/** By the message a page tells kinds of failure apart: which text to show, whether to try again or to sign in. */
export const IPC_ERROR_TOKENS = {
  unauthenticated: 'UNAUTHENTICATED',
  network: 'NETWORK_ERROR',
  server: 'SERVER_ERROR',
  rateLimited: 'RATE_LIMITED',
  notFound: 'NOT_FOUND',
  conflict: 'ALREADY_EXISTS',
  validation: 'VALIDATION_FAILED',
  provider: 'MODEL_PROVIDER_FAILED',
} as const

const IPC_ERROR_PREFIX = 'LARKSPINDLE_REQUEST_FAILED:'

export function serializeIpcError(record: SerializedIpcError): string {
  return IPC_ERROR_PREFIX + JSON.stringify(record)
}

/** Finds the record wherever it stands in the message: whatever carries a failure may put words before it. */
export function readIpcError(message: string): SerializedIpcError | undefined {
  const start = message.indexOf(IPC_ERROR_PREFIX)
  if (start < 0) return undefined
  const record: Partial<SerializedIpcError> = parsedRecord(message.slice(start + IPC_ERROR_PREFIX.length))
  return record.code && record.message ? (record as SerializedIpcError) : undefined
}
