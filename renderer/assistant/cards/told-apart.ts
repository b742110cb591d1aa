import { isRecord } from '../../../shared/json.ts'
import { PROJECT_LANGUAGE_OPTIONS, useTranslation } from '../../shell/index.ts'
import { textOf } from './result.ts'

/** What tells a text from others of the same title: from the arguments by which the assistant reads it. */
export function useToldApart(): (readArguments: unknown) => string {
  const { t, lang } = useTranslation()
  return (readArguments) => {
    const { origin, filter, sectionNumber } = isRecord(readArguments) ? readArguments : {}
    const {
      number = sectionNumber,
      createdAt,
      publishedAt = createdAt,
      ...named
    } = isRecord(filter) ? filter : {}
    const made = new Date(publishedAt as string | number)
    return [
      typeof number === 'number' && `#${number}`,
      ...[named.project, named.volume, named.skill, named.bookTitle, named.author, named.source].map(textOf),
      PROJECT_LANGUAGE_OPTIONS.find(({ value }) => value === named.language)?.label,
      origin === 'official' && t('settings.skills.market.official'),
      // Two versions may be of one day.
      publishedAt !== undefined && made.toLocaleString(lang, { dateStyle: 'medium', timeStyle: 'medium' }),
    ]
      .filter(Boolean)
      .join(' · ')
  }
}
