import {
  CUSTOM_GENRE,
  type CreateProjectInput,
  type ImportedNovel,
  type ProjectLanguage,
} from '../../../shared/novel/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { createChapters } from '../chapters/index.ts'
import { createOutlineNode } from '../outline/index.ts'
import { createProject } from '../projects/index.ts'
import type { ImportedChapter } from './chapter-body.ts'

export interface ImportNovelInput extends Pick<CreateProjectInput, 'description' | 'instructionsMarkdown'> {
  title: string
  language: ProjectLanguage
  chapters: readonly ImportedChapter[]
}

/** Creates a novel with its chapters; in one transaction, so that it is there whole or not at all. */
export function importNovel(
  connection: Connection,
  { chapters, ...novel }: ImportNovelInput,
  env: Env = systemEnv,
): ImportedNovel & { chapterIds: string[] } {
  const projectId = createProject(connection, { ...novel, genre: CUSTOM_GENRE }, env).id
  const volumeIds = chapters.flatMap(({ volume: title }) =>
    title ? createOutlineNode(connection, { projectId, nodeType: 'volume', title }, env).id : [],
  )
  // What stands before the first volume belongs to it.
  let volumeId = volumeIds[0]
  const placed = chapters.map((chapter) => {
    if (chapter.volume) volumeId = volumeIds.shift()
    return { ...chapter, ...(volumeId && { volumeId }) }
  })
  const chapterIds = createChapters(connection, projectId, placed, env)
  return { projectId, chapterCount: chapters.length, chapterIds }
}
