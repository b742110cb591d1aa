import type { ToolName } from '../../../shared/assistant/index.ts'
import type { ChapterSummary, ProjectRecord } from '../../../shared/novel/index.ts'

/** What the author could ask, and what a conversation knows when it begins. */
export interface SuggestionContext {
  /** Those that the assistant has in such a conversation. */
  tools: readonly ToolName[]
  /** In their order. Outside of novels there are none. */
  chapters: readonly ChapterSummary[]
  /** The chapter that stands beside the conversation. */
  openChapterId: string | null
  projects: readonly ProjectRecord[]
}

export interface Suggestion {
  id: SuggestionId
  /** What its texts name. */
  values: Record<string, string>
}

interface Rule {
  /** Without them the assistant could not do it. */
  tools: readonly ToolName[]
  /** Undefined where it would make no sense. */
  fits: (context: SuggestionContext) => Record<string, string> | undefined
}

const named = (chapter: ChapterSummary | undefined) => chapter && { chapter: chapter.title }
const isPlanned = ({ outlineSummary, wordCount }: ChapterSummary) =>
  outlineSummary.trim() !== '' && wordCount === 0

/** The best first. */
const IN_NOVEL = {
  writePlanned: {
    tools: ['list_chapter_plans', 'replace_document'],
    fits: ({ chapters }) => named(chapters.find(isPlanned)),
  },
  continueChapter: {
    tools: ['list_chapters', 'edit_document'],
    fits: ({ chapters, openChapterId }) =>
      named(chapters.find(({ id, wordCount }) => id === openChapterId && wordCount > 0)),
  },
  checkLatest: {
    tools: ['find_story_events'],
    fits: ({ chapters }) => named(chapters.findLast(({ wordCount }) => wordCount > 0)),
  },
  planNext: { tools: ['manage_chapter_plans'], fits: () => ({}) },
} satisfies Record<string, Rule>

const OUTSIDE = {
  continueNovel: {
    tools: ['get_writing_overview'],
    fits({ projects }) {
      const [novel] = projects.toSorted(
        (one, other) =>
          (other.lastOpenedAt ?? 0) - (one.lastOpenedAt ?? 0) || other.updatedAt - one.updatedAt,
      )
      return novel && { novel: novel.title }
    },
  },
  fromIdea: { tools: ['create_project'], fits: () => ({}) },
} satisfies Record<string, Rule>

type SuggestionId = keyof typeof IN_NOVEL | keyof typeof OUTSIDE
const MOST = 3

export function resolveAssistantSuggestions(
  scopeType: 'global' | 'project',
  context: SuggestionContext,
): Suggestion[] {
  const rules: Partial<Record<SuggestionId, Rule>> = scopeType === 'project' ? IN_NOVEL : OUTSIDE
  return (Object.entries(rules) as [SuggestionId, Rule][])
    .flatMap(([id, { tools, fits }]) => {
      const values = tools.every((tool) => context.tools.includes(tool)) ? fits(context) : undefined
      return values ? [{ id, values }] : []
    })
    .slice(0, MOST)
}
