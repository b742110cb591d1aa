export const SYNC_RPC_TIMEOUT_MS = 30_000
export const SYNC_SNAPSHOT_TIMEOUT_MS = 300_000
/** From the end of a run that leaves work to the next one. */
export const CONTINUE_MS = 250
/** From the first change to the cycle that brings it away. */
export const WRITTEN_MS = 2_000
/** So long the end of the program waits for what was written last. */
export const LAST_CYCLES_MS = 2_000
