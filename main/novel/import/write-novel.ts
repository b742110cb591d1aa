import {
  CUSTOM_GENRE,
  type CreateProjectInput,
  type ImportedNovel,
  type ProjectLanguage,
} from '../../../shared/novel/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { createChapters } from '../chapters/index.ts'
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
  const chapterIds = createChapters(connection, projectId, chapters, env)
  return { projectId, chapterCount: chapters.length, chapterIds }
}
