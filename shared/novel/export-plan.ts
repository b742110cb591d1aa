import { localWordCount, qidianWordCount } from '../text/index.ts'
import { isNumberedTitle } from './chapter-number.ts'
import type { SubmissionPlatform } from './options.ts'

// How a chapter looks on the platform that it is written for. The export, its preview and the copied chapter all
// go through this plan, so what an author sees is what the platform gets.

export type ExportPresetId = 'generic' | SubmissionPlatform

export const EXPORT_PRESET_IDS: readonly ExportPresetId[] = ['generic', 'fanqie', 'qidian', 'jjwxc', 'qimao']

/** What the author must know before a text goes to the platform; the pages have a sentence for each. */
type ExportNotice =
  | 'fanqie_ai_declaration'
  | 'qidian_word_count_rule'
  | 'jjwxc_author_note_separate'
  | 'qimao_review_before_publish'
  | 'jjwxc_title_empty'
  | 'jjwxc_title_duplicate'

export interface ExportPreset {
  id: ExportPresetId
  indent: 'none' | 'fullwidth2'
  blankLineBetweenParas: 0 | 1
  /** "{n}" stands for the number of the chapter, "{title}" for its own title. */
  titleTemplate: string
  wordCountRule: 'local' | 'qidian'
  requiresNonEmptyTitle: boolean
  requiresUniqueTitle: boolean
  /** Go with every text for this platform. */
  notices: readonly ExportNotice[]
}

const generic: ExportPreset = {
  id: 'generic',
  indent: 'none',
  blankLineBetweenParas: 0,
  titleTemplate: '{title}',
  wordCountRule: 'local',
  requiresNonEmptyTitle: false,
  requiresUniqueTitle: false,
  notices: [],
}
const numbered = { ...generic, titleTemplate: '第{n}章 {title}' }

export const EXPORT_PRESETS: Readonly<Record<ExportPresetId, ExportPreset>> = {
  generic,
  fanqie: { ...numbered, id: 'fanqie', notices: ['fanqie_ai_declaration'] },
  qidian: { ...numbered, id: 'qidian', wordCountRule: 'qidian', notices: ['qidian_word_count_rule'] },
  jjwxc: {
    ...generic,
    id: 'jjwxc',
    indent: 'fullwidth2',
    blankLineBetweenParas: 1,
    requiresNonEmptyTitle: true,
    requiresUniqueTitle: true,
    notices: ['jjwxc_author_note_separate'],
  },
  qimao: { ...numbered, id: 'qimao', notices: ['qimao_review_before_publish'] },
}

/** The neutral preset for a novel without a platform, and for an id that nobody knows any more. */
export function resolveExportPreset(id: string | null | undefined): ExportPreset {
  return EXPORT_PRESETS[EXPORT_PRESET_IDS.find((known) => known === id) ?? 'generic']
}

interface PlannedChapterInput {
  id: string
  orderIndex: number
  title: string
  /** The prose, line by line; an empty one stands between two scenes. */
  paragraphs: readonly string[]
  authorNote?: string | null
}

export interface PlannedChapter {
  id: string
  number: number
  titleText: string
  bodyText: string
  authorNoteText: string
  notices: ExportNotice[]
  wordCount: number
}

export interface PlatformExportPlan {
  preset: ExportPreset
  notices: ExportNotice[]
  chapters: PlannedChapter[]
}

export function buildPlatformExportPlan(
  chapters: readonly PlannedChapterInput[],
  preset: ExportPreset | string | null | undefined,
): PlatformExportPlan {
  const resolved = typeof preset === 'object' && preset ? preset : resolveExportPreset(preset)
  const uses = new Map<string, number>()
  for (const { title } of chapters) uses.set(title.trim(), (uses.get(title.trim()) ?? 0) + 1)

  const noticesFor = (title: string): ExportNotice[] => {
    const notices = [...resolved.notices]
    if (resolved.requiresNonEmptyTitle && title === '') notices.push('jjwxc_title_empty')
    const isTaken = title !== '' && (uses.get(title) ?? 0) > 1
    if (resolved.requiresUniqueTitle && isTaken) notices.push('jjwxc_title_duplicate')
    return notices
  }
  return {
    preset: resolved,
    notices: [...resolved.notices],
    chapters: chapters.map(({ id, orderIndex, title, paragraphs, authorNote }) => ({
      id,
      number: orderIndex,
      titleText: renderTitle(resolved, orderIndex, title),
      bodyText: renderBody(resolved, paragraphs),
      authorNoteText: authorNote?.trim() ?? '',
      notices: noticesFor(title.trim()),
      wordCount: countWords(resolved, paragraphs),
    })),
  }
}

interface CopiedChapter {
  chapter: PlannedChapterInput
  /** All of the novel: a platform may want no title twice. */
  chapters: readonly Pick<PlannedChapterInput, 'id' | 'orderIndex' | 'title'>[]
  preset: ExportPresetId
}

/** One chapter as its platform wants it. */
export function planPlatformCopy({ chapter, chapters, preset }: CopiedChapter): PlannedChapter {
  const others = chapters.filter(({ id }) => id !== chapter.id).map((other) => ({ ...other, paragraphs: [] }))
  return buildPlatformExportPlan([chapter, ...others], preset).chapters[0]!
}

/** A title that already says its number stays as the author wrote it. */
export function renderTitle(preset: ExportPreset, chapterNumber: number, rawTitle: string): string {
  const title = rawTitle.trim()
  if (isNumberedTitle(title)) return title
  // By function, because a title may hold "$&".
  const rendered = preset.titleTemplate
    .replace('{n}', String(chapterNumber))
    .replace('{title}', () => title)
    .replace(/\s+/g, ' ')
    .trim()
  return rendered || `第${chapterNumber}章`
}

export const FULLWIDTH_INDENT = '\u3000\u3000'

export function renderBody(preset: ExportPreset, paragraphs: readonly string[]): string {
  const indent = preset.indent === 'fullwidth2' ? FULLWIDTH_INDENT : ''
  return paragraphs
    .map((paragraph) => paragraph && indent + paragraph)
    .join(preset.blankLineBetweenParas === 1 ? '\n\n' : '\n')
}

/** The words as the platform counts them, without the title. */
export function countWords(preset: ExportPreset, paragraphs: readonly string[]): number {
  const text = paragraphs.join('\n')
  return preset.wordCountRule === 'qidian' ? qidianWordCount(text) : localWordCount(text)
}
