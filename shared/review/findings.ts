/** How a chapter can contradict what came before. Stored and synced: none is ever renamed. */
export const FINDING_TYPES = [
  'knowledge_violation',
  'ooc_dialogue',
  'timeline_conflict',
  'state_conflict',
  'foreshadow_leak',
] as const
export type FindingType = (typeof FINDING_TYPES)[number]

/** "intentional" keeps every later review from naming the same thing again. */
export const FINDING_STATUSES = ['open', 'resolved', 'dismissed', 'intentional'] as const
export type FindingStatus = (typeof FINDING_STATUSES)[number]

/** One place of a chapter that contradicts something. */
export interface ConsistencyFinding {
  id: string
  projectId: string
  chapterId: string
  /** Names the text that was reviewed. */
  chapterContentHash: string
  type: FindingType
  /** From 1, which is light, to 3. */
  severity: number
  /** The chapter's own words, all from one paragraph of the reviewed text. */
  quote: string
  /** What they contradict, and the earlier chapter in which that stands. */
  evidence: { chapterId: string | null; note: string } | null
  suggestion: string | null
  status: FindingStatus
  createdAt: number
  updatedAt: number
}

/** Of a chapter that has open issues. */
export interface ChapterFindingSummary {
  chapterId: string
  openCount: number
  /** From 1 to 3. */
  maxSeverity: number
}

/** What the settlement of a chapter says of reviews: of its own, and of the novel's other chapters. */
export interface ConsistencyReviewReceipt {
  /** Whether the chapter will be reviewed now. */
  scheduled: boolean
  pendingEarlierChapters: number
  openFindingsFromCompletedReviews: number
}
