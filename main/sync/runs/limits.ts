export const MAX_ATTEMPTS = 30
export const BACKOFF_BASE_MS = 1_000
export const BACKOFF_MAX_MS = 300_000
/** One stretch of work, after which others have their turn. */
export const WORK_MS = 8_000
export const WORK_ENTITIES = 10_000
export const WORK_BYTES = 32 * 1024 ** 2
