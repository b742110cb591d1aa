/** One answer of a model, however it comes. */
export const MAX_RESPONSE_DURATION_MS = 15 * 60_000
