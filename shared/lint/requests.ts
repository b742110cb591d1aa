import type { ProjectGenre, ProjectLanguage, SubmissionPlatform } from '../novel/index.ts'
import type { LintSensitivity } from '../preferences/index.ts'
import type { SuppressionSnapshot } from './engine/types.ts'
import type { BannedLexiconSelection } from './words/platform-groups.ts'

/** Everything that decides what the prose check says of a novel. The main process alone puts it together. */
export interface LintConfigSnapshot {
  /** Null without a novel. */
  projectId: string | null
  language: ProjectLanguage
  sensitivity: LintSensitivity
  genre: ProjectGenre | null
  suppressions: SuppressionSnapshot
  bannedLexicon: {
    selection: BannedLexiconSelection
    mode: 'platform_default' | 'custom'
    platform: SubmissionPlatform | null
    /** Platforms object to more than the shipped lists know. */
    seedOnly: boolean
  }
  customBannedWords: string[]
  /** The shipped words that are on, and the author's own. */
  wordsToAvoid: string[]
  /** The same for two snapshots by which the same is found. */
  configHash: string
}

export interface WritingLexicon {
  /** The shipped words. */
  seeds: { word: string; enabled: boolean }[]
  /** The author's own, oldest first. */
  userWords: string[]
}

export type StyleScope = 'project' | 'global'
export type StyleProfileKind = 'category_suppression' | 'term_suppression' | 'model_preference'

/** Where an author picks a model for one text. Stored and synced: none is ever renamed. */
export const STYLE_GENERATION_SURFACES = ['rewrite', 'version'] as const
export type StyleGenerationSurface = (typeof STYLE_GENERATION_SURFACES)[number]

export interface ModelPreference {
  surface: StyleGenerationSurface
  providerId: string
  modelId: string
  pickedAt: number
}

/** Where an author has muted a hint. */
export interface SuppressionSource {
  chapterId: string
  chapterTitle: string
  ruleId: string
  quote: string
  occurredAt: number
}

/** A decision of the author's, for one novel or for all. */
export interface StyleProfileEntry {
  id: string
  scope: StyleScope
  projectId: string | null
  kind: StyleProfileKind
  category: string
  targetKey: string
  /** Of a muted term alone. */
  term: string | null
  /** What the category was called when it was muted. */
  label: string | null
  modelPreference: ModelPreference | null
  source: Partial<SuppressionSource> | null
  createdAt: number
  updatedAt: number
  revokedAt: number | null
}

export interface SuppressionInput {
  scope: StyleScope
  projectId?: string | null
  kind: 'category_suppression' | 'term_suppression'
  category: string
  term?: string | null
  label?: string | null
  source?: SuppressionSource | null
}

export interface StyleProfileQuery {
  scope: StyleScope
  projectId?: string | null
  kinds?: StyleProfileKind[]
  includeRevoked?: boolean
}

export interface ModelPickInput {
  scope: StyleScope
  projectId?: string | null
  surface: StyleGenerationSurface
  providerId: string
  modelId: string
  pickedAt?: number
}

export interface LintRequests {
  lintGetConfigSnapshot: { input: { projectId: string | null }; result: LintConfigSnapshot }
  writingLexiconList: { input: void; result: WritingLexicon }
  writingLexiconAddUserWord: { input: { word: string }; result: WritingLexicon }
  writingLexiconRemoveUserWord: { input: { word: string }; result: WritingLexicon }
  writingLexiconSetSeedEnabled: { input: { word: string; enabled: boolean }; result: WritingLexicon }
  styleProfileList: { input: StyleProfileQuery; result: StyleProfileEntry[] }
  styleProfileRevoke: { input: { id: string }; result: { ok: true } }
  styleProfileSuppress: { input: SuppressionInput; result: StyleProfileEntry }
  styleProfileRecordModelPick: { input: ModelPickInput; result: StyleProfileEntry }
}
