/** The sections of a story pitch, in the order in which every reader presents them. */
export const PITCH_BRIEF_SECTION_KEYS = ['premise', 'characters', 'conflict', 'world', 'style'] as const
export type PitchSectionKey = (typeof PITCH_BRIEF_SECTION_KEYS)[number]

/** As much as a model reads at once, so that it always sees the whole section. */
export const PITCH_BRIEF_SECTION_MAX_CHARS = 8000

/** What a conversation without a novel has settled of the next one. */
export interface PitchBriefView {
  sessionId: string
  sections: { key: PitchSectionKey; content: string; updatedBy: 'agent' | 'author' | null }[]
  /** A novel was made of it; from then on it is an archive. */
  consumed: boolean
  consumedProjectId: string | null
  consumedProjectTitle: string | null
  sectionMaxChars: number
}
