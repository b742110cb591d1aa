/** Of the window, the answer's reserve counted in: from here a conversation is summed up, down to there. */
export const AUTO_COMPACT_THRESHOLD = 0.8
export const AUTO_COMPACT_TARGET = 0.6

/** Fewer hardly make room; but where the rest doesn't fit, one of them can be the reason. */
export const MIN_FOLD_ENTRIES = 4

/** Answers that a summariser may try for one summary. */
export const MAX_COMPACTION_ATTEMPTS = 3
/** A history that is too long for the summariser takes several summaries, each with the one before in it. */
export const MAX_COMPACTION_PASSES = 24

/** Of a tool's result in the record that is summed up. */
export const RECORDED_RESULT_BYTES = 2048
/** A summary names only the latest writes, and those of which nobody knows. */
export const LISTED_FACTS = 40
