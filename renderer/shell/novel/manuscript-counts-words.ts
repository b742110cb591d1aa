import type { ProjectLanguage } from '../../../shared/novel/index.ts'

const COUNTED_IN_CHARACTERS: ReadonlySet<ProjectLanguage> = new Set(['zh-CN', 'ja-JP', 'ko-KR'])

/** Whether the length of a manuscript is told in words; otherwise each of its characters counts. */
export const manuscriptCountsWords = (language: ProjectLanguage): boolean =>
  !COUNTED_IN_CHARACTERS.has(language)
