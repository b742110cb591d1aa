/*
 * Gives the model two tools over the guide: one searches its pages, the other returns the index or
 * the text of a page. Both work in the language of the author's interface unless the call names
 * another. Matches and index entries carry a read field with the arguments for the second tool, so
 * that a title passes from call to call unchanged. Longer results are taken in portions:
 * nextOffset of one answer is the offset of the next, and null ends the series.
 */
import { z } from 'zod'
import { DocumentError } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { defineTool, type ToolFactories } from '../catalogue/tool.ts'
import { GUIDE_LOCALES, guideIn, type GuideLocale, type GuidePage } from './pages.ts'
import { searchProductGuide } from './search.ts'

/** Tells the model that the guide is a part of the program, and which one it read. */
const PRODUCT_GUIDE_REVISION = '1'

/**
 * It has no default in the schema, because the default depends on the scope; run fills it in.
 */
const locale = z.enum(GUIDE_LOCALES).optional()

/** The author's own language, so that the names of buttons are those on the screen. */
const localeOf = ({ interfaceLanguage }: ToolScope): GuideLocale =>
  GUIDE_LOCALES.find((known) => known === interfaceLanguage) ?? 'en'
const provenance = (language: GuideLocale) => ({
  source: 'bundled',
  locale: language,
  guideRevision: PRODUCT_GUIDE_REVISION,
})
/**
 * The title serves as the name, not the path. It is compared exactly, and within one language, so
 * both values belong together.
 */
const readArguments = ({ title }: GuidePage, language: GuideLocale) => ({ name: title, locale: language })

const searchGuide = (scope: ToolScope) =>
  defineTool({
    description:
      'Search the offline product guide for features, usage and UI entry points. Returns original page titles and short excerpts; use read_product_guide for details. Bundled guidance does not establish live prices or model availability.',
    input: z.strictObject({
      query: z.string().trim().min(1).max(300),
      locale,
      category: z.string().min(1).max(120).optional(),
      limit: z.int().min(1).max(20).optional().describe('Maximum matches, default 5.'),
      offset: z.int().min(0).optional(),
    }),
    run({ query, locale: language = localeOf(scope), category, limit = 5, offset = 0 }) {
      // The category is applied before the portion is cut, so totalMatches and offset count within
      // that category.
      const all = searchProductGuide(guideIn(language).pages, query, language).filter(
        ({ page }) => !category || page.category === category,
      )
      // With 12 matches, offset 5 and limit 5, end is 10 and the next offset 10. An offset beyond
      // the last match gives an empty list, not an error.
      const end = offset + limit
      const hasMore = end < all.length
      return {
        ...provenance(language),
        query,
        matches: all.slice(offset, end).map(({ page, snippet }) => ({
          title: page.title,
          category: page.category,
          snippet,
          read: readArguments(page, language),
        })),
        totalMatches: all.length,
        hasMore,
        nextOffset: hasMore ? end : null,
      }
    },
  })

/**
 * One tool with two answers: without a name the index, with one the text. The refinement refuses
 * offset or limit without a name, since the index is not cut into portions.
 */
const readGuide = (scope: ToolScope) =>
  defineTool({
    description:
      'Read the offline product guide. For the page index, omit name, offset and limit. For text, copy the read arguments from search_product_guide or the index; use nextOffset to continue. No website access is needed.',
    input: z
      .strictObject({
        name: z.string().min(1).max(300).optional(),
        locale,
        offset: z
          .int()
          .min(0)
          .optional()
          .describe('Page text only: character offset, default 0. Omit for the index.'),
        limit: z
          .int()
          .min(1)
          .max(20_000)
          .optional()
          .describe('Page text only: maximum characters, default 8000. Omit for the index.'),
      })
      .refine(({ name, offset, limit }) => name || (offset === undefined && limit === undefined), {
        path: ['name'],
        message: 'For the index omit offset/limit; for text copy a page name from search or the index.',
      }),
    // The defaults stand here and not in the schema, because the refinement must still see whether
    // offset and limit were left out.
    run({ name, locale: language = localeOf(scope), offset = 0, limit = 8000 }) {
      const { title, pages } = guideIn(language)
      if (!name)
        return {
          ...provenance(language),
          title,
          pages: pages.map((page) => ({
            title: page.title,
            category: page.category,
            read: readArguments(page, language),
          })),
        }
      const page = pages.find((known) => known.title === name)
      if (!page)
        throw new DocumentError(
          'GUIDE_PAGE_NOT_FOUND',
          'Choose an exact original page title returned by search_product_guide or the guide index.',
        )
      const { length } = page.content
      // An offset equal to the length is allowed and gives empty text with hasMore false.
      if (offset > length)
        throw new DocumentError('INVALID_RANGE', 'Offset exceeds this page. Read from offset 0.')
      // A page of 9,500 characters is read in two calls by default: the first ends at 8,000, the
      // second at 9,500 with nextOffset null.
      const end = Math.min(length, offset + limit)
      return {
        ...provenance(language),
        name,
        title: name,
        content: page.content.slice(offset, end),
        offset,
        totalChars: length,
        hasMore: end < length,
        nextOffset: end < length ? end : null,
      }
    },
  })

/**
 * The model calls the tools by these keys, and the descriptions above mention them in prose, so a
 * new name has to be changed there too.
 */
export const guideTools: ToolFactories = {
  search_product_guide: searchGuide,
  read_product_guide: readGuide,
}
