// How long each step of a shutdown may take, in milliseconds.
export const WORKER_DRAIN_MS = 1000
export const DEFAULT_TOOL_DRAIN_MS = 3000
/** Outside of a shutdown, whose own steps are shorter. */
export const EXECUTION_DRAIN_TIMEOUT_MS = 10_000
export const DEFAULT_RECOVERY_SPOOL_MS = 3000
export const DEFAULT_DATABASE_CLOSE_MS = 10_000
export const DATABASE_CLOSE_DEADLINE_MS = 10_000
export const QUIT_QUIESCE_DEADLINE_MS = 12_000
export const ACCOUNT_SWITCH_DEADLINE_MS = 15_000
/** How often a quit that waits for the assistant looks whether it is done. */
export const QUIT_IDLE_CHECK_MS = 1000
/** How long a page that is still loading may take until it can save what it holds. */
export const PAGE_READY_MS = 30_000
/** How long open editors may take to save before a window closes or the program quits. */
export const SAVE_BEFORE_CLOSE_MS = 10_000
export const INTEGRITY_CHECK_DELAY_MS = 6000
