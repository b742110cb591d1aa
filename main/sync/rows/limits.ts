import { SYNC_PACE } from '../pace.ts'

/** One write of the first sync, which must not hold up what an author types: two of them fit into one turn of all writes. */
export const APPLY_ROWS = 200
export const APPLY_MS = 5
/** So many of its rows go together, unless one of them fails. */
export const GROUP_ROWS = 25
export const APPLY_BYTES = 2 * 1024 ** 2

export const PULL_PAGE_ROWS = 500
export const METADATA_SYNC_INTERVAL_MS = 30_000 * SYNC_PACE

/** In one stretch of work. */
export const CLOUD_DELETIONS = 50
export const PUSH_ROWS = 100
/** Of one encoded request. */
export const METADATA_WIRE_BUDGET = 3 * 1024 ** 2
/** Of one row. */
export const ROW_MAX_BYTES = 1024 ** 2
export const PUSH_REQUESTS = 16

/** Windows hear of what was pulled at most this often. */
export const NEWS_MS = 1_000

export const CHECKED_ROWS = 100
/** So much of one stretch of work it may take: what an author has just written must not wait for it. */
export const ROW_CHECK_WORK_MS = 2_000
/** After a clean-up that seems to have taken every novel it is asked again so much later. */
export const DOUBT_MS = 24 * 60 * 60_000
/** One write that looks for rows of which the cloud has not heard. */
export const BACKFILL_ROWS = 100
export const BACKFILL_MS = 5
