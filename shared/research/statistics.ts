import { z } from 'zod'

export const REPORT_PARAGRAPH_FORMS = ['dialogue', 'question', 'exclaim', 'ellipsis', 'statement'] as const
export type ReportParagraphForm = (typeof REPORT_PARAGRAPH_FORMS)[number]

/** More paragraphs than these are added up with their neighbours. */
export const MAX_MEASURED_PARAGRAPHS = 600

const count = z.number().int().min(0)
const ratio = z.number().min(0).max(1)
const form = z.enum(REPORT_PARAGRAPH_FORMS)
const perParagraph = z.array(count).max(MAX_MEASURED_PARAGRAPHS)
const measuredName = z.string().min(1).max(40)

/** What the program has counted in the text that was read. Lists "per unit" go by the places in `chapters`. */
export const researchReportStatisticsSchema = z
  .object({
    /** Only the second has the optional measurements. */
    method: z.enum(['word-segments-v1', 'word-segments-v2']),
    chapters: z.array(
      z.object({
        /** In the book's table of contents, from 0. */
        ordinal: count,
        title: z.string(),
        /** By which its readers know it, as the whole book says; null for a title page or a prologue. */
        number: count.nullable().optional(),
        unit: z.enum(['chapter', 'page']),
        complete: z.boolean(),
        characters: count,
        sentenceMedian: z.number().min(0),
        /** The characters of each paragraph, and how many of them are spoken. */
        paragraphs: perParagraph.optional(),
        dialogue: perParagraph.optional(),
        opening: form.optional(),
        closing: form.optional(),
        firstDialogueAt: ratio.optional(),
      }),
    ),
    words: z.array(z.object({ text: measuredName, count, chapterCounts: z.array(count) })).max(48),
    entities: z
      .array(
        z.object({
          name: measuredName,
          kind: z.enum(['cast', 'term']),
          mentions: z.array(count),
          first: z.object({ unit: count, at: ratio }).optional(),
        }),
      )
      .max(48)
      .optional(),
    /** In how many paragraphs two people are named together. */
    ties: z
      .array(z.object({ a: z.string(), b: z.string(), paragraphs: count }))
      .max(160)
      .optional(),
    quotes: z
      .array(z.object({ key: z.string().min(1).max(80), unit: count, at: ratio }))
      .max(80)
      .optional(),
  })
  .superRefine(({ chapters, words, entities, quotes }, context) => {
    const refuse = (message: string, ...path: (string | number)[]) =>
      context.addIssue({ code: 'custom', path, message })

    if (new Set(chapters.map(({ ordinal }) => ordinal)).size < chapters.length) {
      refuse('Duplicate reading unit.')
    }
    for (const [index, { paragraphs, dialogue }] of chapters.entries()) {
      const isAligned =
        paragraphs?.length === dialogue?.length &&
        (dialogue ?? []).every((spoken, row) => spoken <= (paragraphs?.[row] ?? 0))
      if (!isAligned) refuse('Paragraph and dialogue measurements must align.', 'chapters', index)
    }
    const seen = new Set<string>()
    for (const [index, word] of words.entries()) {
      const sum = word.chapterCounts.reduce((total, one) => total + one, 0)
      if (seen.has(word.text) || word.chapterCounts.length !== chapters.length || sum !== word.count) {
        refuse('Word counts must match the retained reading units.', 'words', index)
      }
      seen.add(word.text)
    }
    for (const [index, { mentions, first }] of (entities ?? []).entries()) {
      if (mentions.length !== chapters.length || (first && first.unit >= chapters.length)) {
        refuse('Entity mentions must match the retained reading units.', 'entities', index)
      }
    }
    for (const [index, { unit }] of (quotes ?? []).entries()) {
      if (unit >= chapters.length) {
        refuse('Quotation positions must refer to a retained reading unit.', 'quotes', index)
      }
    }
  })

export type ResearchReportStatistics = z.infer<typeof researchReportStatisticsSchema>
