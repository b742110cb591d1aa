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
/** Chapters count from 1, as readers count them. */
const chapter = z.number().int().min(1)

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
const promise = z.object({ label: text(120), setup: chapter, payoff: chapter.optional() })
const turn = z.object({
  chapter: chapter.optional(),
  label: text(120),
  beat: z.enum(REPORT_BEATS).optional(),
  note: text(600).optional(),
})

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
const draftFields = {
  ...analysisFields,
  metadata: metadata.strict().optional(),
  cast: z.array(person.strict()).optional(),
  terms: z.array(term.strict()).optional(),
  promises: z
    .array(
      promise
        .strict()
        .refine(
          ({ setup, payoff }) => payoff === undefined || payoff >= setup,
          'A promise is kept after it is given: payoff is a later chapter than setup, or the same.',
        ),
    )
    .max(80)
    .optional(),
  rhythm: z.array(turn.strict()).max(200).optional(),
}

/** For a model that writes one. */
export const ANALYSIS_SHAPES = `metadata {${Object.keys(metadata.shape).join(', ')}}; cast [{${Object.keys(person.shape).join(', ')}}]; terms [{${Object.keys(term.shape).join(', ')}}]; promises [{${Object.keys(promise.shape).join(', ')}}], with chapter numbers; rhythm [{${Object.keys(turn.shape).join(', ')}}], beat ${REPORT_BEATS.join('|')}`

/** An analysis as far as it is written. */
export const analysisDraftSchema = z.strictObject(draftFields).superRefine((analysis, context) => {
  const named = (analysis.cast?.length ?? 0) + (analysis.terms?.length ?? 0)
  if (named > MAX_NAMED) {
    const message = `Name at most ${MAX_NAMED} people and terms together.`
    context.addIssue({ code: 'custom', path: [analysis.cast?.length ? 'cast' : 'terms'], message })
  }
  if (JSON.stringify(analysis).length > MAX_ANALYSIS_LENGTH) {
    context.addIssue({ code: 'custom', message: 'Report analysis exceeds the publication limit.' })
  }
})

export const researchReportAnalysisSchema = analysisDraftSchema.refine(
  (analysis) => REPORT_SECTION_KEYS.some((key) => analysis[key]?.trim()),
  'Write at least one section before you publish.',
)

export const researchReportPublicationSchema = z.strictObject({
  title: text(200),
  analysis: researchReportAnalysisSchema,
})

export type ResearchAnalysis = z.infer<typeof analysisDraftSchema>
