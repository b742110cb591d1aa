import type { RefusalReason } from '../../../shared/requests/index.ts'

class CodedError extends Error {
  readonly code: string
  readonly details?: unknown

  constructor(code: string, message: string, details?: unknown) {
    super(message)
    this.code = code
    this.details = details
  }
}

/** A failure that a page must be able to tell apart: a stable code with a token or a short English sentence. */
export class AppIpcError extends CodedError {
  override name = 'AppIpcError'
}

/** A refusal written for the author; its text reaches the page unchanged. */
export class AuthorIpcError extends CodedError {
  override name = 'AuthorIpcError'
}

/** A rule that an author can run into. The message may reach the assistant's model; a page goes by the reason. */
export const refusal = (
  reason: RefusalReason,
  message: string,
  values?: Record<string, string | number>,
): AppIpcError => new AppIpcError('VALIDATION_FAILED', message, { reason, ...values })
