/** Why a rule refused what an author wanted. It comes in the details of the error; pages say it in their language. */
export const REFUSAL_REASONS = [
  /** Somebody has deleted what this was about. */
  'gone',
  /** Nothing can be added to a novel there. */
  'novel_in_trash',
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
  /** An API key that was copied where only its ends are shown. */
  'key_unfit',
  /** The system opens no links of the program, and the provider answers by nothing else. */
  'needs_links',
  /** The chapter has come from the cloud, and its text has not. */
  'text_awaited',
  /** The message has pictures, or one before it, and the chosen model can't see. */
  'image_model_required',
  /** The message points at two books, two reports or two templates. */
  'several_references',
  // Of skills.
  'name_reserved',
  'name_always_on',
  'no_trigger',
  'budget_full',
  /** With `count` and `cap`. */
  'catalogue_full',
  'not_own',
  'marketplace_text',
  'built_in_text',
  'protected',
  /** With the `skill` as it is now. */
  'text_changed',
  /** Of the marketplace: this program can't use it. */
  'listing_unfit',
  /** The skill may hold what somebody else has written. */
  'foreign_text',
  // Of templates.
  /** The novel that was asked for was made before, and its author has deleted it. */
  'novel_gone',
  /** The plan that the author has decided on is not the current one. */
  'plan_changed',
  /** With the `fault`, and its values. */
  'template_unfit',
  'skill_not_usable',
] as const

export type RefusalReason = (typeof REFUSAL_REASONS)[number]
