/** One answer of a model, however it comes. */
export const MAX_RESPONSE_DURATION_MS = 15 * 60_000

/** A local server may first have to load its model. */
export const CONNECTION_TEST_MS = 60_000
