import type { ProjectLanguage } from '../../../shared/novel/index.ts'
import { useLength, useTranslation } from '../../shell/index.ts'

/** How long a chapter is, if it has a text. */
export function useChapterLength(): (count: number, language: string | undefined) => string {
  const { t } = useTranslation()
  const lengthOf = useLength()
  return (count, language) =>
    count <= 0 ? t('ai.assistant.dock.wordEmpty') : lengthOf(count, language as ProjectLanguage | undefined)
}
