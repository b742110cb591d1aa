// What a page that opens a novel is told in one answer. The story world fills in its part once it is there;
// until then its lists are empty.
import type {
  Activity,
  ChapterDetail,
  ChapterSummary,
  OutlineNode,
  ProjectInstructions,
  ProjectOpenState,
  ProjectRecord,
} from './records.ts'

export const ASSET_TYPES = ['character', 'location', 'item', 'faction', 'rule', 'event', 'custom'] as const
export type AssetType = (typeof ASSET_TYPES)[number]

export interface AssetSummary {
  id: string
  type: AssetType
  name: string
  importance: number
  updatedAt: number
}

/** A place in a text that seems to speak of an asset. */
export interface AssetTextMatch {
  asset: AssetSummary
  score: number
  reasons: string[]
  matchedText: string
  textRangeStart: number
  textRangeEnd: number
}

export interface NovelWorkspaceSnapshot {
  project: ProjectRecord
  chapters: ChapterSummary[]
  outlineNodes: OutlineNode[]
  assets: AssetSummary[]
  /** Every kind once, in the order of `ASSET_TYPES`; labelled in Chinese. */
  assetTypeCounts: { type: AssetType; label: string; count: number }[]
  /** Its shape belongs to the assistant, and that of the graph to the story world. */
  agentMemories: unknown[]
  activities: Activity[]
  openState: ProjectOpenState | null
  relationshipGraph: unknown
  projectInstructions: ProjectInstructions | null
}

export interface WritingWorkspaceSnapshot {
  project: ProjectRecord
  chapters: ChapterSummary[]
  /** Null also when the chapter that was open last is gone. */
  currentChapter: ChapterDetail | null
  outlineNodes: OutlineNode[]
  chapterInfo: ChapterProgress | null
  confirmedRelatedAssets: AssetSummary[]
  relatedAssets: AssetSummary[]
  assetTextMatches: AssetTextMatch[]
  /** Of assets that are not linked to the chapter yet. */
  candidateRelatedAssets: AssetTextMatch[]
  memoryHints: unknown[]
}

export interface ChapterProgress {
  chapterId: string
  lastEditedAt: number
  targetWordCount: number
  currentWordCount: number
  /** Passes 100 with the target. */
  progressPercent: number
}
