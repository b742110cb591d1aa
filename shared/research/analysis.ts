import { z } from 'zod'
import { LANGUAGES } from '../text/index.ts'
import { BOOK_AUTHOR_MAX_CHARS, BOOK_TITLE_MAX_CHARS } from './books.ts'
import { REPORT_SECTION_KEYS, type ReportSectionKey } from './sections.ts'

/** Of a whole analysis as JSON. */
export const MAX_ANALYSIS_LENGTH = 100_000
/** Cast and terms together: more are never counted in the book. */
export const MAX_NAMED = 48

export const REPORT_BEATS = ['setup', 'rise', 'twist', 'payoff', 'breather'] as const
export type ReportBeat = (typeof REPORT_BEATS)[number]

const text = (most: number) => z.string().trim().min(1).max(most)
const name = text(40)
/** In the book's table of contents, from 1: a title page has a place, too. */
const place = z.number().int().min(1)

const sections = Object.fromEntries(REPORT_SECTION_KEYS.map((key) => [key, z.string().optional()])) as Record<
  ReportSectionKey,
  z.ZodOptional<z.ZodString>
>

const metadata = z.object({
  bookTitle: z.string().trim().max(BOOK_TITLE_MAX_CHARS).optional(),
  bookAuthor: z.string().trim().max(BOOK_AUTHOR_MAX_CHARS).optional(),
  genre: z.string().trim().max(120).optional(),
  audience: z.string().trim().max(400).optional(),
  tags: z.array(name).max(12).optional(),
  language: z.enum(LANGUAGES).optional(),
})
const person = z.object({ name, aliases: z.array(name).max(12).optional() })
const term = z.object({ term: name, gloss: text(400).optional() })
const promiseWith = (chapter: z.ZodType<number>) =>
  z.object({ label: text(120), setup: chapter, payoff: chapter.optional() })
const turnWith = (chapter: z.ZodType<number>) =>
  z.object({
    chapter: chapter.optional(),
    label: text(120),
    beat: z.enum(REPORT_BEATS).optional(),
    note: text(600).optional(),
  })
const [promise, turn] = [promiseWith(place), turnWith(place)]

/** What the assistant says of a book. Sections and limitations are Markdown; whatever can be counted, the program counts. */
export const analysisFields = {
  metadata: metadata.optional(),
  ...sections,
  cast: z.array(person).optional(),
  terms: z.array(term).optional(),
  promises: z.array(promise).max(80).optional(),
  rhythm: z.array(turn).max(200).optional(),
  limitations: z.string().optional(),
}

/** A stored report may say more than this version knows. What is being written may not: it would be lost unseen. */
const writtenFields = (chapter: z.ZodType<number>) => ({
  ...analysisFields,
  metadata: metadata.strict().optional(),
  cast: z.array(person.strict()).optional(),
  terms: z.array(term.strict()).optional(),
  promises: z
    .array(
      promiseWith(chapter)
        .strict()
        .refine(
          ({ setup, payoff }) => payoff === undefined || payoff >= setup,
          'A promise is kept after it is given: payoff is a later chapter than setup, or the same.',
        ),
    )
    .max(80)
    .optional(),
  rhythm: z.array(turnWith(chapter).strict()).max(200).optional(),
})

/** For a model that writes one. */
export const ANALYSIS_SHAPES = `metadata {${Object.keys(metadata.shape).join(', ')}}; cast [{${Object.keys(person.shape).join(', ')}}]; terms [{${Object.keys(term.shape).join(', ')}}]; promises [{${Object.keys(promise.shape).join(', ')}}], chapters by number, or by title where they have none; rhythm [{${Object.keys(turn.shape).join(', ')}}], beat ${REPORT_BEATS.join('|')}`

/** What a model writes, which names chapters as readers do; `placeOf` answers where they stand. */
export function writtenAnalysisSchema(placeOf: (chapter: number | string) => number | undefined) {
  const chapter = z.union([z.number().int(), text(300)]).transform((named, context) => {
    const found = placeOf(named)
    if (found !== undefined) return found
    context.addIssue(
      'No such chapter was found. Name it by its number in the book, or by its exact title where it has none.',
    )
    return z.NEVER
  })
  return z.strictObject(writtenFields(chapter))
}

const withinLimits = (
  analysis: z.infer<z.ZodObject<typeof analysisFields>>,
  context: z.RefinementCtx,
): void => {
  const named = (analysis.cast?.length ?? 0) + (analysis.terms?.length ?? 0)
  if (named > MAX_NAMED) {
    const message = `Name at most ${MAX_NAMED} people and terms together.`
    context.addIssue({ code: 'custom', path: [analysis.cast?.length ? 'cast' : 'terms'], message })
  }
  if (JSON.stringify(analysis).length > MAX_ANALYSIS_LENGTH) {
    context.addIssue({ code: 'custom', message: 'Report analysis exceeds the publication limit.' })
  }
}

/** An analysis as far as it is written. What an earlier version stored must not hold up what comes now. */
export const analysisDraftSchema = z.object(analysisFields).superRefine(withinLimits)

export const researchReportAnalysisSchema = z
  .strictObject(writtenFields(place))
  .superRefine(withinLimits)
  .refine(
    (analysis) => REPORT_SECTION_KEYS.some((key) => analysis[key]?.trim()),
    'Write at least one section before you publish.',
  )

export const researchReportPublicationSchema = z.strictObject({
  title: text(200),
  analysis: researchReportAnalysisSchema,
})

export type ResearchAnalysis = z.infer<typeof analysisDraftSchema>
