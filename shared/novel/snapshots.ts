// What a page that opens a novel is told in one answer.

import type {
  AgentMemory,
  AssetMatchCandidate,
  AssetRelationshipGraph,
  AssetSummary,
  AssetType,
} from '../story/index.ts'
import type {
  Activity,
  ChapterDetail,
  ChapterSummary,
  OutlineNode,
  ProjectInstructions,
  ProjectOpenState,
  ProjectRecord,
} from './records.ts'

export interface NovelWorkspaceSnapshot {
  project: ProjectRecord
  chapters: ChapterSummary[]
  outlineNodes: OutlineNode[]
  assets: AssetSummary[]
  /** Every kind once, in the order of `ASSET_TYPES`; labelled in Chinese. */
  assetTypeCounts: { type: AssetType; label: string; count: number }[]
  agentMemories: AgentMemory[]
  activities: Activity[]
  openState: ProjectOpenState | null
  relationshipGraph: AssetRelationshipGraph | null
  projectInstructions: ProjectInstructions | null
}

/** What a list of chapters shows, in the order in which they are read. */
export interface NovelContents {
  project: ProjectRecord
  /** Chapters without a volume of this novel. */
  loose: ChapterHeading[]
  volumes: { volume: VolumeHeading; chapters: ChapterHeading[] }[]
}

export type ChapterHeading = Pick<ChapterSummary, 'id' | 'title' | 'orderIndex' | 'wordCount'>

/** When its text was written last, on whichever computer; of one without any, when it was begun. */
export type LatestChapter = ChapterHeading & {
  writtenAt: number
  /** It has words, or they are on their way from another computer. */
  isWritten: boolean
}

/** What stands above the text of a chapter. */
export type OpenChapter = ChapterHeading &
  Pick<ChapterSummary, 'projectId' | 'outlineSummary' | 'estimatedWordCount' | 'povType' | 'povAssetId'>

export interface VolumeHeading {
  id: string
  title: string
  /** Of all its chapters, also when only some were asked for. */
  chapterCount: number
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
  assetTextMatches: AssetMatchCandidate[]
  /** Of assets that are not linked to the chapter yet. */
  candidateRelatedAssets: AssetMatchCandidate[]
  memoryHints: AgentMemory[]
}

export interface ChapterProgress {
  chapterId: string
  lastEditedAt: number
  targetWordCount: number
  currentWordCount: number
  /** Passes 100 with the target. */
  progressPercent: number
}
