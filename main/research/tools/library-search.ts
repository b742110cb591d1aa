import { z } from 'zod'
import { comparableText, type Language, LANGUAGES } from '../../../shared/text/index.ts'

// How a model looks through reports and templates: both have the same form.

const text = z.string().max(300).optional()

export const librarySearch = z.strictObject({
  origin: z.enum(['local', 'official']).optional(),
  query: text,
  author: text,
  tag: text,
  language: z.enum(LANGUAGES).optional(),
  offset: z.int().min(0).default(0),
  limit: z.int().min(1).max(30).default(20),
})
type LibrarySearch = z.infer<typeof librarySearch>

export const holds = (whole: string, part: string): boolean =>
  comparableText(whole).includes(comparableText(part))

/** What an author has designed by hand has no language of its own, and fits each. */
export const isWanted = (
  item: { author: string; tags: readonly string[]; language?: Language },
  { author = '', tag, language }: Pick<LibrarySearch, 'author' | 'tag' | 'language'>,
): boolean =>
  holds(item.author, author) &&
  (tag === undefined || item.tags.some((one) => comparableText(one) === comparableText(tag))) &&
  (language === undefined || item.language === undefined || item.language === language)

export function pageOf<T>(found: readonly T[], { offset, limit }: Pick<LibrarySearch, 'offset' | 'limit'>) {
  const end = offset + limit
  const hasMore = end < found.length
  return { shown: found.slice(offset, end), page: { nextOffset: hasMore ? end : null, hasMore } }
}
