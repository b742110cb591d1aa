import { manuscriptCountsWords, type ProjectLanguage } from '../../../shared/novel/index.ts'
import { type Translate, useTranslation } from '../i18n/use-translation.ts'

/** How long a text is, in the measure of the language that it is written in. */
export function useLength(): (count: number, language: ProjectLanguage | undefined) => string {
  const { t, lang } = useTranslation()
  return (count, language) => t(lengthKey(language), { count: count.toLocaleString(lang) })
}

export const lengthKey = (language: ProjectLanguage | undefined) =>
  language && manuscriptCountsWords(language) ? 'common.wordCount' : 'common.charCount'

/** What a length is counted in, for a field that holds the number: "words". */
export const lengthUnit = (t: Translate, language: ProjectLanguage | undefined): string =>
  t(lengthKey(language), { count: '' }).trim()
