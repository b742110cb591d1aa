import { manuscriptCountsWords, type ProjectLanguage } from '../../../shared/novel/index.ts'
import { useTranslation } from '../../shell/index.ts'

/** How long a chapter is, in the measure of its novel's language. */
export function useChapterLength(): (count: number, language: string | undefined) => string {
  const { t, lang } = useTranslation()
  return (count, language) => {
    if (count <= 0) return t('ai.assistant.dock.wordEmpty')
    const unit = language && manuscriptCountsWords(language as ProjectLanguage) ? 'wordCount' : 'charCount'
    return t(`ai.assistant.composer.${unit}`, { count: count.toLocaleString(lang) })
  }
}
