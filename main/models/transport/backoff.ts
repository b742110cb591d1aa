const BASE_MS = 1000
const CAP_MS = 30_000

/** How long to wait before trying again, when the server has not said it itself. Attempts count from 1. */
export const retryBackoffDelay = (attempt: number): number =>
  Math.min(CAP_MS, BASE_MS * 2 ** Math.min(attempt - 1, 6))
