// Waits in milliseconds, sizes in bytes.

/** A commit that found the database busy is tried again after each of these waits. */
export const COMMIT_BACKOFFS_MS = [20, 80, 250, 1000]

/** How long a chapter that nobody has open stays in memory. */
export const DEFAULT_EVICTION_TTL_MS = 60_000
export const MAX_IDLE_DOCUMENTS = 8
export const MAX_IDLE_ENCODED_BYTES = 16 * 1024 * 1024
/** What a document takes beside its text; its real size cannot be measured. */
export const DOCUMENT_ALLOWANCE_BYTES = 64 * 1024

/** The quiet after the last edit that lets the stored text catch up. */
export const CHECKPOINT_DEBOUNCE_MS = 2000
/** Whoever writes without a pause still has the stored text catch up this often, in updates. */
export const CHECKPOINT_ROW_THRESHOLD = 200

/** Over either of these the journal of a chapter is trimmed, and then down to the targets. */
export const JOURNAL_MAX_ROWS = 2000
export const JOURNAL_MAX_BYTES = 8 * 1024 * 1024
export const JOURNAL_TARGET_ROWS = 500
export const JOURNAL_TARGET_BYTES = 2 * 1024 * 1024
/** The journal is measured at every update whose number this divides; its size is a matter of space alone. */
export const JOURNAL_MEASURE_INTERVAL = 16
export const JOURNAL_TRIM_IDLE_MS = 10_000

/** From here on the row of a chapter is too long to be rewritten for every key. */
export const LARGE_CHAPTER_WORDS = 20_000

/** So many updates at most become one on their way to the cloud. */
export const MERGED_ROWS = 50
export const MERGED_BYTES = 1024 * 1024
