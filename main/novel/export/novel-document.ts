/*
 * Brings what was read from the database into the one shape that the formats write. Missing titles
 * are filled in, the author's name and notes are trimmed, and the editor's content becomes blocks,
 * so a format need not deal with null or blank values in them.
 */
import {
  chapterBlocks,
  type ExportBlock,
  type ExportOptions,
  type ProjectLanguage,
} from '../../../shared/novel/index.ts'
import { fillCopy, TEXTS } from '../../texts/index.ts'
import type { ExportedChapter, ExportedProject } from './read-novel.ts'

export interface DocumentChapter {
  id: string
  title: string
  blocks: ExportBlock[]
  /** Its place in the novel, whatever else is exported. */
  number: number
  /**
   * Trimmed, and '' when there is none, so a format can test it directly.
   */
  authorNote: string
}

/** A novel as all formats write it. */
export interface NovelDocument {
  title: string
  author: string
  language: ProjectLanguage
  chapters: DocumentChapter[]
}

export const displayTitle = ({ title, language }: ExportedProject): string =>
  title.trim() || TEXTS[language].novel.untitled

export function buildNovelDocument(
  project: ExportedProject,
  chapters: readonly (Omit<ExportedChapter, 'orderIndex'> & { orderIndex?: number })[],
  { chapterIds, author }: ExportOptions = {},
): NovelDocument {
  // An absent or empty list means the whole novel: `chosen` stays undefined, and the filter below
  // drops a chapter only when the answer is exactly false.
  const chosen = chapterIds?.length ? new Set(chapterIds) : undefined
  return {
    title: displayTitle(project),
    author: author?.trim() ?? '',
    language: project.language,
    chapters: chapters
      .filter(({ id }) => chosen?.has(id) !== false)
      .map(({ id, title, content, plainText, orderIndex, authorNote }, at) => ({
        id,
        title: title.trim() || fillCopy(TEXTS[project.language].novel.chapter, { number: at + 1 }),
        blocks: chapterBlocks(content, plainText),
        number: orderIndex ?? at + 1,
        authorNote: authorNote?.trim() ?? '',
      })),
  }
}
