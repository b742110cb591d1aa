/** Why a rule refused what an author wanted. It comes in the details of the error; pages say it in their language. */
export const REFUSAL_REASONS = [
  /** Somebody has deleted what this was about. */
  'gone',
  /** Nothing is left of the text without blanks and punctuation. */
  'needs_words',
  /** With the `limit`, in characters. */
  'too_long',
  'related_to_itself',
  /** With the `names` of the events that would each have to happen before themselves. */
  'circular_order',
  /** With the `limit` of one memory, in characters. */
  'memory_too_long',
  /** With the `limit` of all memories together. */
  'memories_full',
  /** The system opens no links of the program, and the provider answers by nothing else. */
  'needs_links',
  /** The chapter has come from the cloud, and its text has not. */
  'text_awaited',
] as const

export type RefusalReason = (typeof REFUSAL_REASONS)[number]
