/** One push looks at no more rows, and after the first row at no more payload, than this. */
export const MAX_DUE_ROWS = 200
export const MAX_DUE_BYTES = 4 * 1024 * 1024

export const MAX_ATTEMPTS = 30
export const BACKOFF_BASE_MS = 2_000
export const BACKOFF_MAX_MS = 300_000
