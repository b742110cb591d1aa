/** How the names begin under which pages keep what a conversation has not sent yet; its id follows. */
export const UNSENT_KEYS = {
  text: 'quillVane_unsent:',
  images: 'quillVane_unsentImages:',
  /** In cards, and in the place of messages. */
  answers: 'quillVane_assistantUnsent:',
} as const
