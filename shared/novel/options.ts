// What a novel can be set to. Stored values are these exact texts, so they never change.

import { type Language, LANGUAGES } from '../text/index.ts'

export const PROJECT_GENRES = [
  '玄幻修真',
  '都市异能',
  '赛博朋克',
  '悬疑惊悚',
  '科幻星际',
  '古代言情',
  '冒险',
  '历史',
  '克苏鲁',
  '轻小说',
  '自定义',
] as const
export type ProjectGenre = (typeof PROJECT_GENRES)[number]
/** What a genre outside the list is shown as. */
export const CUSTOM_GENRE: ProjectGenre = '自定义'

/** The languages that a manuscript can be written in; the first is the default. */
export const PROJECT_LANGUAGES = LANGUAGES
export type ProjectLanguage = Language

export const PROJECT_STATUSES = ['concept', 'writing', 'paused', 'finished', 'archived'] as const
export type ProjectStatus = (typeof PROJECT_STATUSES)[number]

export const SUBMISSION_PLATFORMS = ['fanqie', 'qidian', 'jjwxc', 'qimao'] as const
export type SubmissionPlatform = (typeof SUBMISSION_PLATFORMS)[number]

const COUNTED_IN_CHARACTERS: ReadonlySet<ProjectLanguage> = new Set(['zh-CN', 'ja-JP', 'ko-KR'])

/** Whether the length of a manuscript is told in words; otherwise each of its characters counts. */
export const manuscriptCountsWords = (language: ProjectLanguage): boolean =>
  !COUNTED_IN_CHARACTERS.has(language)

/** How long a novel becomes whose author has planned nothing, in words or characters. */
export const usualNovelLength = (language: ProjectLanguage): number =>
  manuscriptCountsWords(language) ? 100_000 : 2_000_000
/** What a chapter is measured by while its author has planned nothing. */
export const USUAL_CHAPTER_WORD_COUNT = 3000

/** "single" tells the chapter through one character, who is named beside it. */
export const POV_TYPES = ['unset', 'single'] as const
export type PovType = (typeof POV_TYPES)[number]

export const WORKSPACE_DESTINATIONS = [
  'work_home',
  'writing',
  'outline',
  'reference_library',
  'settings',
] as const
export type WorkspaceDestination = (typeof WORKSPACE_DESTINATIONS)[number]

/** The panels beside the chapter editor. */
export interface WritingAssistantPreferences {
  isCollapsed: boolean
  expandedPanels: string[]
}
export const DEFAULT_WRITING_ASSISTANT_PREFERENCES: Readonly<WritingAssistantPreferences> = {
  isCollapsed: false,
  expandedPanels: [],
}
