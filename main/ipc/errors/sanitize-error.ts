import { Code, ConnectError } from '@connectrpc/connect'
import { AUTHOR_MESSAGE_PREFIX, BACKEND_ERROR_DOMAIN, ErrorInfoSchema } from '../../../proto/index.ts'
import { IPC_ERROR_TOKENS, type SerializedIpcError } from '../../../shared/requests/index.ts'
import { LocalDataWriteError, storageTroubleOf } from '../../runtime/index.ts'
import { AppIpcError, AuthorIpcError } from './app-errors.ts'
import { sanitizeErrorDetails } from './details.ts'
import { sanitizeErrorText } from './redact.ts'

const EXCERPT_LENGTH = 240

const refusal = (code: string, token: string): SerializedIpcError => ({ code, message: token })
const NOT_FOUND = refusal('NOT_FOUND', IPC_ERROR_TOKENS.notFound)

/** Failures of other subjects, recognised by their code alone; their own messages never reach a page. */
const KNOWN_CODES: Record<string, SerializedIpcError> = {
  CHAPTER_RECOVERY_REQUIRED: refusal(
    'CHAPTER_RECOVERY_REQUIRED',
    'Chapter edits could not be made durable; recovery is required.',
  ),
  CHAPTER_CONNECTION_STALE: refusal(
    'CHAPTER_CONNECTION_STALE',
    'Connection token is not registered for this chapter.',
  ),
  HOSTED_BATCH_NOT_FOUND: NOT_FOUND,
  HOSTED_LAUNCH_CONTEXT_NOT_FOUND: NOT_FOUND,
  CHAPTER_ANCHOR_NOT_FOUND: NOT_FOUND,
  CHAPTER_STALE_WRITE: refusal('CONFLICT', IPC_ERROR_TOKENS.conflict),
  HOSTED_BATCH_ILLEGAL_CONTROL: refusal('CONFLICT', IPC_ERROR_TOKENS.conflict),
  IMPORT_SPLIT_REFUSED: refusal('VALIDATION_FAILED', IPC_ERROR_TOKENS.validation),
}

/** Turns any failure into the small record that may leave the main process. Never throws. */
export function sanitizeError(error: unknown): SerializedIpcError {
  if (error instanceof LocalDataWriteError) return withStorageTrouble(sanitizeWriteError(error), error)
  return judge(error) ?? sanitizeUnexpected(error)
}

/** An editor that cannot save tells the author what to do about the disk. */
function withStorageTrouble(record: SerializedIpcError, error: unknown): SerializedIpcError {
  const storage = storageTroubleOf(error)
  return storage ? withDetails(record, { ...(record.details as object | undefined), storage }) : record
}

/** Failures that were meant for a page, or that are known by their code. */
function judge(error: unknown): SerializedIpcError | undefined {
  if (error instanceof AuthorIpcError) {
    return withDetails({ code: error.code, message: error.message, forAuthor: true }, error.details)
  }
  if (error instanceof AppIpcError) {
    return withDetails({ code: error.code, message: sanitizeErrorText(error.message) }, error.details)
  }
  if (error instanceof ConnectError) return sanitizeConnectError(error)
  const code = typeof error === 'object' && error !== null && 'code' in error ? error.code : undefined
  const known = typeof code === 'string' && Object.hasOwn(KNOWN_CODES, code) ? KNOWN_CODES[code] : undefined
  // One word that tells the refusals of one kind apart.
  const reason = known && error instanceof Error && 'reason' in error ? error.reason : undefined
  if (known?.code === 'CHAPTER_RECOVERY_REQUIRED') return withStorageTrouble(known, error)
  return known && typeof reason === 'string' ? withDetails(known, { reason }) : known
}

/** A refusal raised inside a queued write reaches the page as what it is. */
function sanitizeWriteError({ cause }: LocalDataWriteError): SerializedIpcError {
  const refused = judge(cause)
  if (refused) return refused
  const excerpt = cause instanceof Error ? sanitizeErrorText(cause.message).slice(0, EXCERPT_LENGTH) : ''
  return {
    code: 'UNKNOWN',
    message: 'Local data write failed.',
    ...(excerpt && { details: { cause: excerpt } }),
  }
}

function sanitizeUnexpected(error: unknown): SerializedIpcError {
  if (!(error instanceof Error)) return { code: 'UNKNOWN', message: 'Unexpected application error.' }
  if (/\bunauthenticated\b/i.test(error.message)) {
    return refusal('UNAUTHENTICATED', IPC_ERROR_TOKENS.unauthenticated)
  }
  const excerpt = sanitizeErrorText(error.message).slice(0, EXCERPT_LENGTH)
  return { code: 'UNKNOWN', message: excerpt || 'Unexpected application error.' }
}

function withDetails(record: SerializedIpcError, details: unknown): SerializedIpcError {
  return details === undefined ? record : { ...record, details: sanitizeErrorDetails(details) }
}

const BACKEND_FAILURES: [readonly Code[], SerializedIpcError][] = [
  [[Code.Unauthenticated], refusal('UNAUTHENTICATED', IPC_ERROR_TOKENS.unauthenticated)],
  [
    [Code.Unavailable, Code.DeadlineExceeded, Code.Canceled, Code.Aborted],
    refusal('NETWORK', IPC_ERROR_TOKENS.network),
  ],
  [[Code.ResourceExhausted], refusal('RATE_LIMITED', IPC_ERROR_TOKENS.rateLimited)],
  [[Code.NotFound], NOT_FOUND],
  [[Code.AlreadyExists], refusal('CONFLICT', IPC_ERROR_TOKENS.conflict)],
  [
    [Code.InvalidArgument, Code.FailedPrecondition, Code.OutOfRange],
    refusal('VALIDATION_FAILED', IPC_ERROR_TOKENS.validation),
  ],
]

/** Of the backend's own words only those reach a page that it has written for the author. */
export function sanitizeConnectError(error: ConnectError): SerializedIpcError {
  const known = BACKEND_FAILURES.find(([codes]) => codes.includes(error.code))
  const record = known?.[1] ?? refusal('SERVER', IPC_ERROR_TOKENS.server)
  const message = readAuthorMessage(error)
  return message ? { ...record, message, forAuthor: true } : record
}

function readAuthorMessage(error: ConnectError): string | undefined {
  if (!error.rawMessage.startsWith(AUTHOR_MESSAGE_PREFIX)) return undefined
  const isFromBackend = error
    .findDetails(ErrorInfoSchema)
    .some(({ domain }) => domain === BACKEND_ERROR_DOMAIN)
  return isFromBackend ? error.rawMessage.slice(AUTHOR_MESSAGE_PREFIX.length).trim() : undefined
}

/**
 * Runs a write and lets the rule that refused it be shown to the author: a refused ledger write carries
 * its reason in the details instead of a bare "Local data write failed.".
 */
export async function surfacingLedgerRefusals<T>(write: () => Promise<T>): Promise<T> {
  try {
    return await write()
  } catch (error) {
    if (!(error instanceof LocalDataWriteError) || !(error.cause instanceof Error)) throw error
    // It says by itself what it refuses, and a database that can't be written to is no rule.
    if (error.cause instanceof AppIpcError || isOfDatabase(error.cause)) throw error
    const cause = sanitizeErrorText(error.cause.message).slice(0, EXCERPT_LENGTH)
    throw new AppIpcError('VALIDATION_FAILED', IPC_ERROR_TOKENS.validation, { cause })
  }
}

const isOfDatabase = (cause: Error): boolean => 'code' in cause && String(cause.code).startsWith('SQLITE_')
