/**
 * Who answers in a run. It is stored with the run, and tools, prompt, context and limits follow from it, never from the
 * scope of the conversation.
 */
export type RunRole =
  /** The author's own assistant, in a novel or outside. */
  | 'author'
  /** A helper that reads, writes and settles the one chapter it was sent out for. */
  | 'chapter_helper'
  /** A helper that reads the novel. */
  | 'reading_helper'
  /** A helper that searches and reads the web. It knows nothing of the novel. */
  | 'web_helper'
