export type WebFetchCode =
  | 'invalid-input'
  | 'invalid-timeout'
  | 'blocked-url'
  | 'network'
  | 'aborted'
  | 'timeout'
  | 'redirect'
  | 'status'
  | 'unsupported-binary'
  | 'too-large'
  | 'decode'
  | 'parse'

/** Why a page was not read, in words for the model. */
export class WebFetchError extends Error {
  override name = 'WebFetchError'
  readonly code: WebFetchCode
  /** What the server has answered, where that is the reason. */
  readonly status: number | undefined

  constructor(code: WebFetchCode, message: string, status?: number) {
    super(message)
    this.code = code
    this.status = status
  }
}

/** Why a book could not be taken from a site that publishes it. */
export class SourceAcquisitionError extends Error {
  override name = 'SourceAcquisitionError'
  readonly code: string
  readonly retryAfterMs: number
  readonly httpStatus: number | undefined

  constructor(
    code: string,
    { retryAfterMs = 0, httpStatus }: { retryAfterMs?: number; httpStatus?: number } = {},
  ) {
    super(code)
    this.code = code
    this.retryAfterMs = retryAfterMs
    this.httpStatus = httpStatus
  }
}
