import {
  CUSTOM_GENRE,
  type ProjectGenre,
  type ProjectLanguage,
  usualNovelLength,
} from '../../../shared/novel/index.ts'

/** What the author says about a novel before there is one. */
export interface NovelForm {
  title: string
  genre: ProjectGenre
  language: ProjectLanguage
  estimatedWordCount: number
  /** What the novel is about. */
  description: string
}

export const newNovelForm = (language: ProjectLanguage): Omit<NovelForm, 'description'> => ({
  title: '',
  genre: CUSTOM_GENRE,
  language,
  estimatedWordCount: usualNovelLength(language),
})
