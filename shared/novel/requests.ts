import type {
  PovType,
  ProjectStatus,
  SubmissionPlatform,
  WorkspaceDestination,
  WritingAssistantPreferences,
} from './options.ts'
import type {
  Activity,
  BannedLexiconConfig,
  ChapterDetail,
  ChapterOutline,
  ChapterRevision,
  ChapterSummary,
  ContinuitySyncState,
  CursorPosition,
  DailyGoal,
  DeletedProject,
  HomeDashboardSnapshot,
  OutlineNode,
  OutlineNodeType,
  ProjectInstructions,
  ProjectOpenState,
  ProjectRecord,
  WritingMonth,
  WritingStatsOverview,
  WritingTask,
} from './records.ts'
import type { ChapterRecoveryItem, RestoredChapter, RestoredVolume, VolumeRecoveryItem } from './recovery.ts'
import type {
  LatestChapter,
  NovelContents,
  NovelWorkspaceSnapshot,
  WritingWorkspaceSnapshot,
} from './snapshots.ts'

/** What a page says about a novel, its chapters and its goals. An absent field leaves what is stored. */
export interface NovelRequests {
  appGetVersion: { input: void; result: string }
  /** Shows the folder of the current account in the system's file manager. */
  appOpenLocalDataDir: { input: void; result: void }
  /** Does what Control and the key do: larger, smaller, or the actual size. */
  appZoomWindow: { input: { key: '+' | '-' | '0' }; result: void }

  projectList: { input: void; result: ProjectRecord[] }
  projectCreate: { input: CreateProjectInput; result: ProjectRecord }
  projectGet: { input: { id: string }; result: ProjectRecord | null }
  projectUpdateStatus: { input: { id: string; status: ProjectStatus }; result: ProjectRecord }
  projectUpdateMetadata: { input: UpdateProjectInput; result: ProjectRecord }
  projectOpenStateGet: { input: { projectId: string }; result: ProjectOpenState | null }
  projectOpenStateUpdate: { input: UpdateOpenStateInput; result: ProjectOpenState }
  projectMarkOpened: { input: { projectId: string }; result: ProjectOpenState }
  projectDelete: { input: DeleteProjectInput; result: { ok: true } }
  projectListDeleted: { input: void; result: DeletedProject[] }
  projectRestore: { input: { id: string }; result: { ok: true } }
  /** Asks the author first; false when they declined. */
  projectPurge: { input: { projectId: string }; result: { purged: boolean } }
  /** Asks once. How many novels are gone, and how many could not be deleted. */
  projectEmptyRecycleBin: { input: void; result: { purged: number; failed: number } }
  projectInstructionsGet: { input: { projectId: string }; result: ProjectInstructions | null }
  projectInstructionsUpsert: { input: ProjectInstructionsInput; result: ProjectInstructions }

  chapterList: { input: { projectId: string }; result: ChapterSummary[] }
  /** Those in which somebody has written last. */
  chapterListLatest: { input: { projectId: string; limit: number }; result: LatestChapter[] }
  /** One that came back from the trash is also found by the id that it had before. */
  chapterGet: { input: { id: string }; result: ChapterDetail | null }
  /** The same without its text. */
  chapterGetSummary: { input: { id: string }; result: ChapterSummary | null }
  /** Whom and what of the story world it is linked to, and what else its text seems to speak of. */
  chapterGetRelatedAssets: {
    input: { id: string }
    result: Pick<WritingWorkspaceSnapshot, 'relatedAssets' | 'candidateRelatedAssets'>
  }
  /** Whether the story record knows what the chapter tells now; null when there is no such chapter. */
  chapterGetSettlement: { input: { id: string }; result: ContinuitySyncState | null }
  chapterCreate: { input: CreateChapterInput; result: ChapterDetail }
  chapterUpdate: { input: UpdateChapterInput; result: ChapterDetail }
  chapterDelete: { input: { id: string }; result: { ok: true } }
  chapterSetPov: { input: SetChapterPovInput; result: ChapterDetail }
  /** What the author says to readers beside the chapter. Null when there is no such chapter, here and below. */
  chapterGetNote: { input: { id: string }; result: string | null }
  /** Written unless another note than `before` stands there. `note` is the one that stands there now. */
  chapterSaveNote: {
    input: { id: string; note: string; before: string }
    result: { isSaved: boolean; note: string } | null
  }
  chapterListRevisions: { input: { chapterId: string }; result: ChapterRevision[] }
  /**
   * With the hash of the text that a write of the assistant's left, or how often that text had been changed by then, only
   * that write is undone.
   */
  chapterRestoreRevision: {
    input: { revisionId: string; contentHash?: string; bodyRevision?: number }
    result: ChapterDetail
  }

  chapterRecoveryList: { input: RecoveryPageInput; result: ChapterRecoveryItem[] }
  volumeRecoveryList: { input: RecoveryPageInput; result: VolumeRecoveryItem[] }
  /** Null when the copy is gone. */
  chapterRecoveryPreview: { input: { id: string }; result: { title: string; plainText: string } | null }
  /** Into another novel only the text goes. */
  chapterRecoveryRestore: {
    input: { id: string; targetProjectId?: string; bodyOnly?: boolean }
    result: RestoredChapter
  }
  /** With all chapters of the volume, or not at all. */
  volumeRecoveryRestore: { input: { id: string }; result: RestoredVolume }
  chapterRecoveryPurge: { input: { id: string }; result: { ok: true } }

  outlineList: { input: { projectId: string }; result: OutlineNode[] }
  /** Null stands for the chapters that are in no volume of the novel. */
  outlineListVolumeChapters: {
    input: { volumeId: string } | { projectId: string; volumeId: null }
    result: ChapterOutline[]
  }
  outlineCreateNode: { input: CreateOutlineNodeInput; result: OutlineNode }
  outlineUpdateNode: { input: UpdateOutlineNodeInput; result: OutlineNode }
  writingTaskList: { input: { projectId: string }; result: WritingTask[] }
  writingTaskSetCompleted: {
    input: { projectId: string; id: string; completed: boolean }
    result: WritingTask[]
  }

  /** Of a long novel a page wants the beginning first: `limit` says how many chapters. */
  novelContentsGet: { input: { projectId: string; limit?: number }; result: NovelContents }
  novelWorkspaceGetSnapshot: {
    input: { projectId: string; graphCenterAssetId?: string }
    result: NovelWorkspaceSnapshot
  }
  /** Without a chapter it is the one that was open last, else the first. */
  writingGetSnapshot: {
    input: { projectId: string; chapterId?: string }
    result: WritingWorkspaceSnapshot
  }

  dashboardGetHomeSnapshot: { input: void; result: HomeDashboardSnapshot }
  goalGetToday: { input: { projectId: string }; result: DailyGoal | null }
  goalUpdateTarget: { input: { projectId: string; target: number }; result: DailyGoal }
  activityList: { input: { projectId?: string; limit?: number }; result: Activity[] }
  writingStatsGetOverview: { input: { projectId?: string }; result: WritingStatsOverview }
  writingStatsGetMonth: { input: { month: string }; result: WritingMonth }
}

interface RecoveryPageInput {
  offset?: number
  limit?: number
}

export interface CreateProjectInput {
  title: string
  description?: string
  /** Anything outside the list of genres becomes the custom one. */
  genre?: string
  language?: string
  estimatedWordCount?: number
  instructionsMarkdown?: string
}

export interface UpdateProjectInput extends Partial<CreateProjectInput> {
  id: string
  submissionPlatform?: SubmissionPlatform | null
  bannedLexiconConfig?: BannedLexiconConfig | null
  /** What the author knows to stand there; another text is not written over. */
  before?: { description?: string }
}

interface DeleteProjectInput {
  id: string
  /** Deletes the story assets that no other novel uses, too. */
  deleteAssociatedAssets?: boolean
}

export interface ProjectInstructionsInput {
  projectId: string
  content: string
  /** As for the overview. */
  before?: { content?: string }
}

export interface UpdateOpenStateInput {
  projectId: string
  writingResumeNote?: string | null
  /** As for chapters. */
  before?: { writingResumeNote?: string }
  lastDestination?: WorkspaceDestination | null
  writingAssistantPreferences?: WritingAssistantPreferences | null
  /** Null clears this field and the two below. */
  lastOpenChapterId?: string | null
  lastCursorPosition?: CursorPosition | null
  aiAssistantWorkspace?: unknown
}

export interface CreateChapterInput {
  projectId: string
  title?: string
  /** Absent or empty means the latest volume. */
  volumeId?: string | null
  outlineSummary?: string | null
  estimatedWordCount?: number
}

export interface UpdateChapterInput {
  id: string
  expectedVersion?: number
  title?: string
  volumeId?: string | null
  outlineSummary?: string | null
  estimatedWordCount?: number
  authorNote?: string | null
  /** What the author knows to stand there; another text is not written over. */
  before?: { title?: string; outlineSummary?: string; authorNote?: string }
}

export interface SetChapterPovInput {
  chapterId: string
  povType: PovType
  povAssetId: string | null
  expectedVersion?: number
}

export interface CreateOutlineNodeInput {
  projectId: string
  title: string
  nodeType: OutlineNodeType
  parentId?: string | null
  chapterId?: string | null
  summary?: string | null
  orderIndex?: number
  estimatedWordCount?: number
}

export interface UpdateOutlineNodeInput {
  id: string
  title?: string
  summary?: string | null
  chapterId?: string | null
  parentId?: string | null
  orderIndex?: number
  estimatedWordCount?: number
  status?: string
  /** As for chapters. */
  before?: { summary?: string }
}
