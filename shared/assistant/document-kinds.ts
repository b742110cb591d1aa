/** The kinds of documents that the assistant finds and reads by name. Pages know how each is called. */
export type DocumentKind =
  | 'project-rules'
  | 'project-synopsis'
  | 'chapter'
  | 'chapter-outline'
  | 'chapter-story'
  | 'chapter-sync'
  | 'volume-outline'
  | 'pitch-section'
  | 'skill'
  | 'skill-reference'
  | 'format'
