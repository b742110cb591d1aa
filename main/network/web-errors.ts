import type { NarrativeLanguage } from '../runtime/index.ts'
import { tellWebRefusal, type WebRefusal } from './web-refusals.ts'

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

  readonly refusal: WebRefusal

  constructor(code: WebFetchCode, refusal: WebRefusal, status?: number) {
    super(tellWebRefusal(refusal, 'zh-CN', status))
    this.code = code
    this.refusal = refusal
    this.status = status
  }

  told(language: NarrativeLanguage): string {
    return tellWebRefusal(this.refusal, language, this.status)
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
