// Lengths count UTF-16 units, as pages and prompts do. Whatever is longer is cut by `cutText` or refused.

export const MAX_STATE_FACET_CHARS = 40
export const MAX_STATE_VALUE_CHARS = 200
export const MAX_CLAIM_TEXT_CHARS = 120
/** Words of a chapter that bear out what the ledger says. */
export const MAX_SUPPORTING_QUOTE_CHARS = 300

export const MAX_PLOTLINE_MEANING_CHARS = 600
export const MAX_PLOTLINE_STATE_CHARS = 120
export const MAX_PLOTLINE_PROMISE_CHARS = 120
export const MAX_PLOTLINE_SUPPORTING_QUOTE_CHARS = MAX_SUPPORTING_QUOTE_CHARS
export const MAX_EFFECT_EVENT_REFS = 12
export const MAX_PROMISES_PER_EFFECT = 6
/** Assets that one event ties together. */
export const MAX_EVENT_LINKS = 12

/** States that one request of the asset form changes. */
export const MAX_AUTHOR_STATE_ROWS = 30

export const MAX_VISIBLE_CLAIMS = 30
export const MAX_FACET_VOCABULARY_ENTRIES = 30
/** Only what a settlement is shown can be paid off, and a long book owes much. */
export const MAX_VISIBLE_OPEN_PROMISES = 60
export const MAX_PRESENT_CHARACTERS = 8

export const MAX_GRAPH_NODES = 200
export const MAX_GRAPH_EDGES = 400
/** Relations that one step of the graph reads. */
export const MAX_LAYER_RELATIONS = 200

/** How much of a core setting the lists of assets carry. */
export const MAX_LISTED_SETTING_CHARS = 200

/** What the assistant may keep in mind: for one novel, and for all that the author writes. */
export const CONTEXT_MEMORY_BUDGETS = {
  user: { maxEntryChars: 1000, maxContextChars: 6000 },
  project: { maxEntryChars: 1000, maxContextChars: 6000 },
} as const
