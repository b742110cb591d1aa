interface Failure {
  code: string
  details?: unknown
}

/** A failure that a page must be able to tell apart: a stable code with a token or a short English sentence. */
export class AppIpcError extends Error implements Failure {
  override name = 'AppIpcError'
  readonly code: string
  readonly details?: unknown

  constructor(code: string, message: string, details?: unknown) {
    super(message)
    this.code = code
    this.details = details
  }
}

/** A refusal written for the author; its text reaches the page unchanged. */
export class AuthorIpcError extends Error implements Failure {
  override name = 'AuthorIpcError'
  readonly code: string
  readonly details?: unknown

  constructor(code: string, message: string, details?: unknown) {
    super(message)
    this.code = code
    this.details = details
  }
}
