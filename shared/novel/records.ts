// The records of a novel as pages and main process exchange them. Times are milliseconds since the epoch,
// dates are keys of the local calendar such as 2031-04-09.

import type {
  PovType,
  ProjectGenre,
  ProjectLanguage,
  ProjectStatus,
  SubmissionPlatform,
  WorkspaceDestination,
  WritingAssistantPreferences,
} from './options.ts'

export interface ProjectRecord {
  id: string
  title: string
  description: string
  genre: ProjectGenre
  language: ProjectLanguage
  createdAt: number
  updatedAt: number
  stats: ProjectStats
  status: ProjectStatus
  /** Where the cover can be loaded. */
  coverUrl: string | null
  estimatedWordCount: number
  submissionPlatform: SubmissionPlatform | null
  bannedLexiconConfig: BannedLexiconConfig | null
  /** Null for a novel that was never opened. */
  lastOpenedAt: number | null
}

export interface ProjectStats {
  chapterCount: number
  totalWordCount: number
  /** When something in the novel was last written or changed. */
  lastUpdatedAt: number
}

export interface BannedLexiconConfig {
  mode: 'platform_default' | 'custom'
  /** Groups of platform words that are on or off against the rule for all novels. */
  overrides: Record<string, boolean>
}

export interface DeletedProject {
  id: string
  title: string
  genre: string
  language: string
  coverUrl: string | null
  deletedAt: number
  /** When it is deleted for good; null for as long as nothing expires. */
  expiresAt: number | null
}

export interface ProjectInstructions {
  projectId: string
  /** Markdown, exactly as written. */
  content: string
  /** Rises with every change. */
  version: number
  updatedAt: number
}

/** Where an author left a novel. */
export interface ProjectOpenState {
  projectId: string
  writingResumeNote: string
  lastDestination: WorkspaceDestination
  writingAssistantPreferences: WritingAssistantPreferences
  lastOpenChapterId: string | null
  lastCursorPosition: CursorPosition | null
  lastOpenedAt: number
  updatedAt: number
  /** Its shape belongs to the assistant's pages. */
  aiAssistantWorkspace: unknown
}

export interface CursorPosition {
  chapterId: string
  paragraphIndex: number
  updatedAt: number
}

export interface ChapterSummary {
  id: string
  projectId: string
  title: string
  /** 1 to n over the chapters of the novel. */
  orderIndex: number
  wordCount: number
  volumeId: string
  outlineSummary: string
  estimatedWordCount: number
  /** The story ledger was settled from this chapter's text; `syncState` says whether it still fits. */
  isSynced: boolean
  syncedContentHash: string | null
  createdAt: number
  updatedAt: number
  povType: PovType
  povAssetId: string | null
}

/** The texts are those of the last checkpoint; an open editor may be ahead of them. */
export interface ChapterDetail extends ChapterSummary {
  /** The editor's JSON. */
  content: string
  plainText: string
  authorNote: string
  syncState: ContinuitySyncState
  /** To be sent back as `expectedVersion`, so that a change made elsewhere is noticed. */
  version: number
}

/** Whether the story ledger was settled from the chapter's present text. */
export type ContinuitySyncState = 'never_synced' | 'synced' | 'drifted'

export interface ChapterRevision {
  id: string
  chapterId: string
  projectId: string
  /** Why the copy was taken, such as "agent_write" or "restore". */
  source: string
  title: string
  plainText: string
  createdAt: number
}

/** The plan of one chapter, as the outline shows it. */
export interface ChapterOutline {
  id: string
  orderIndex: number
  title: string
  outlineSummary: string
  povType: PovType
  povAssetId: string | null
  wordCount: number
  version: number
}

export interface OutlineNode {
  id: string
  projectId: string
  parentId: string | null
  chapterId: string | null
  /** Chapters belong to volumes themselves; nodes of the older kind are no longer made. */
  nodeType: OutlineNodeType
  title: string
  summary: string | null
  /** Counts from 0 among the nodes of one parent. */
  orderIndex: number
  estimatedWordCount: number
  status: string
  createdAt: number
  updatedAt: number
}
export type OutlineNodeType = 'volume' | 'chapter_node'

export interface WritingTask {
  id: string
  projectId: string
  title: string
  goal: string
  status: 'pending' | 'completed'
  orderIndex: number
  createdAt: number
  updatedAt: number
}

export interface DailyGoal {
  id: string
  projectId: string
  goalDate: string
  targetWordCount: number
  currentWordCount: number
  /** When the target was reached; null while it is not. */
  estimatedFinishTime: number | null
  /** Days in a row, ending with this one, on which the target was met. */
  streakDays: number
}

export interface Activity {
  id: string
  projectId: string | null
  activityType: ActivityType
  title: string
  detail: string | null
  createdAt: number
}
export type ActivityType = 'create_chapter' | 'edit_chapter' | 'add_asset' | 'ai_generation'

/** Words written less words deleted; negative on a day of cuts. */
export interface DayCount {
  date: string
  netWordCount: number
}

export interface WritingStatsOverview {
  date: string
  todayNetWordCount: number
  /** Days in a row on which words were gained; a day that has only begun does not end it. */
  streakDays: number
  /** A week, today last. */
  recentDays: DayCount[]
  dailyTarget: number
}

export interface WritingMonth {
  /** Year and month, such as 2031-04. */
  month: string
  /** The weekday of the first day, 0 for Sunday. */
  firstWeekday: number
  days: DayCount[]
  /** At least 0. */
  maxNetWordCount: number
}

/** The author's figures over all novels. "Delta" compares with the span of equal length before. */
export interface GlobalStats {
  totalWordCount: number
  totalWordCountDelta: number
  newWordsThisWeek: number
  newWordsThisWeekDelta: number
  activeNovelsCount: number
  activeNovelsDrafting: number
  activeNovelsFinished: number
  consecutiveWritingDays: number
  longestStreakDays: number
  aiGenerationCount: number
  aiGenerationDelta: number
}

export interface AiProposal {
  id: string
  projectId: string | null
  proposalType: string
  title: string
  payload: Record<string, unknown>
  status: string
  createdAt: number
  updatedAt: number
}

export interface HomeDashboardSnapshot {
  stats: GlobalStats
  projects: ProjectRecord[]
  progressByProjectId: Record<string, ProjectProgress>
  recentProjects: ProjectRecord[]
  /** Today's goal of the first novel. */
  goal: DailyGoal | null
  activities: Activity[]
  proposals: AiProposal[]
}

export interface ProjectProgress {
  projectId: string
  latestChapterId: string | null
  latestChapterTitle: string
  totalChapterCount: number
}
