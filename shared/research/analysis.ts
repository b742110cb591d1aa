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

/** What the assistant says of a book. Sections and limitations are Markdown; whatever can be counted, the program counts. */
export const analysisFields = {
  metadata: z
    .object({
      language: z.enum(LANGUAGES).optional(),
      genre: z.string().trim().max(120).optional(),
      audience: z.string().trim().max(400).optional(),
      tags: z.array(name).max(12).optional(),
      bookTitle: z.string().trim().max(BOOK_TITLE_MAX_CHARS).optional(),
      bookAuthor: z.string().trim().max(BOOK_AUTHOR_MAX_CHARS).optional(),
    })
    .optional(),
  ...sections,
  cast: z.array(z.object({ name, aliases: z.array(name).max(12).optional() })).optional(),
  terms: z.array(z.object({ term: name, gloss: text(400).optional() })).optional(),
  promises: z
    .array(z.object({ label: text(120), setup: chapter, payoff: chapter.optional() }))
    .max(80)
    .optional(),
  rhythm: z
    .array(
      z.object({
        label: text(120),
        beat: z.enum(REPORT_BEATS).optional(),
        note: text(600).optional(),
        chapter: chapter.optional(),
      }),
    )
    .max(200)
    .optional(),
  limitations: z.string().optional(),
}

/** An analysis as far as it is written. A field that it doesn't know is refused: its text would be lost unseen. */
export const analysisDraftSchema = z.strictObject(analysisFields).superRefine((analysis, context) => {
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
