const DAY_MS = 24 * 60 * 60 * 1000

/** What is older is neither listed nor kept. */
export const NOTIFICATION_RETENTION_MS = 30 * DAY_MS
export const PRUNE_INTERVAL_MS = 60_000
/** How late a page may learn of a change; one look at one row serves every window. */
export const POLL_INTERVAL_MS = 1000

export const DEFAULT_PAGE_LENGTH = 20
export const MAX_PAGE_LENGTH = 100
