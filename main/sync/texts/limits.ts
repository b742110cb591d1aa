import { SYNC_PACE } from '../pace.ts'

/** Together with the pause below: words are in a chapter that is open on another computer within 20 s. */
export const CHAPTER_SYNC_INTERVAL_MS = 15_000 * SYNC_PACE
export const PULL_PAGE_UPDATES = 100
/** Longer ones go in parts. */
export const LONG_UPDATE_BYTES = 1024 ** 2
/** So many chapters are on their way at once. */
export const CHAPTERS_AT_ONCE = 6
export const TARGETS = 60
/** A stream that has grown by so much becomes one update, once nobody has written in the chapter for a while. */
export const LONG_STREAM_UPDATES = 200
export const LONG_STREAM_BYTES = 256 * 1024
export const QUIET_MS = 60 * 60_000
export const BODY_CHECK_INTERVAL_MS = 60_000 * SYNC_PACE
export const BODY_CHECK_CHAPTERS = 100
/** Somebody wants to read or write in a chapter whose text has not come yet. */
export const WAIT_FOR_TEXT_MS = 10_000
