/** The sections of a story pitch, in the order in which every reader presents them. */
export const PITCH_BRIEF_SECTION_KEYS = ['premise', 'characters', 'conflict', 'world', 'style'] as const
