export const SYNC_RPC_TIMEOUT_MS = 30_000
export const SYNC_SNAPSHOT_TIMEOUT_MS = 300_000
/** From the end of a run that leaves work to the next one. */
export const CONTINUE_MS = 250
