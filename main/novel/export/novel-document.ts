import type { ExportOptions } from '../../../shared/novel/index.ts'
import { chapterBlocks, type ExportBlock } from './blocks.ts'
import type { ExportedChapter, ExportedProject } from './read-novel.ts'

export interface DocumentChapter {
  id: string
  title: string
  blocks: ExportBlock[]
  /** Its place in the novel, whatever else is exported. */
  number: number
  authorNote: string
}

/** A novel as all formats write it. */
export interface NovelDocument {
  title: string
  author: string
  language: string
  description: string
  chapters: DocumentChapter[]
}

const UNTITLED = '未命名作品'
export const displayTitle = (title: string | null): string => title?.trim() || UNTITLED

export function buildNovelDocument(
  project: ExportedProject,
  chapters: readonly (Omit<ExportedChapter, 'orderIndex'> & { orderIndex?: number })[],
  { chapterIds, author }: ExportOptions = {},
): NovelDocument {
  const chosen = chapterIds?.length ? new Set(chapterIds) : undefined
  return {
    title: displayTitle(project.title),
    author: author?.trim() ?? '',
    language: project.language,
    description: project.description?.trim() ?? '',
    chapters: chapters
      .filter(({ id }) => chosen?.has(id) !== false)
      .map(({ id, title, content, plainText, orderIndex, authorNote }, at) => ({
        id,
        title: title.trim() || `第 ${at + 1} 章`,
        blocks: chapterBlocks(content, plainText),
        number: orderIndex ?? at + 1,
        authorNote: authorNote?.trim() ?? '',
      })),
  }
}

export const hasContent = ({ chapters }: NovelDocument): boolean =>
  chapters.some(({ blocks }) => blocks.length > 0)
