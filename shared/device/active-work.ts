/** The long work that an author can see, in the order in which it is always listed. */
export const ACTIVE_WORK_KINDS = [
  'assistant_run',
  'waiting_for_author',
  'generation_stream',
  'consistency_review',
  'voice_capture',
  'export',
] as const

export type ActiveWorkKind = (typeof ACTIVE_WORK_KINDS)[number]
