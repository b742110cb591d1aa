/** A local server may first have to load its model. */
export const CONNECTION_TEST_MS = 60_000

/** Requests to one provider at the same time, over all runs, titles and rewrites. */
export const REQUESTS_PER_PROVIDER = 5

/** Of a call that nobody else repeats. Runs have limits of their own. */
export const CALL_ATTEMPTS = 3

/** What one answer of a model may take and hold, however it comes. */
export interface StreamAdmissionPolicy {
  maxToolDeclarations: number
  maxToolArgumentBytes: number
  maxResponseBytes: number
  maxResponseDurationMs: number
}

export const DEFAULT_STREAM_ADMISSION: StreamAdmissionPolicy = {
  maxToolDeclarations: 64,
  maxToolArgumentBytes: 2 ** 20,
  maxResponseBytes: 2 ** 24,
  maxResponseDurationMs: 15 * 60_000,
}

/** Of one request. The same picture counts wherever it stands. */
export const MAX_REQUEST_PICTURES = 32
export const MAX_REQUEST_PICTURE_BYTES = 2 ** 24
export const MAX_REQUEST_BODY_BYTES = 24 * 2 ** 20
