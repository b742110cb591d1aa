/*
 * Defines the tool through which the model puts questions to the author. The schema turns down a
 * faulty set with a sentence that tells the model how to ask again, and prepare brings an accepted
 * set into its normalized form. The answers come from the author, so run has nothing to compute.
 */
import { z } from 'zod'
import { MAX_ASK_QUESTIONS, normalizeAskQuestions } from '../../../shared/assistant/ask.ts'
import { defineTool, type ToolFactories } from '../catalogue/tool.ts'

/**
 * Serves for an empty list of questions as well as for fewer than two or more than four options.
 */
const INCOMPLETE = 'Give every question a text and two to four options, then ask again.'
const TOO_MANY = `Nothing was asked yet: ask at most ${MAX_ASK_QUESTIONS} questions at once, and the others once these are answered.`
/**
 * The comparison is exact: "Who?" twice is refused, while "Who?" and "who?" count as two
 * questions.
 */
const SAME_WORDS = 'Two questions have the same words. Say in each what it is about, then ask again.'

const option = z.strictObject({
  label: z.string().min(1).max(200).describe('The choice in a few words.'),
  description: z.string().max(1000).optional().describe('What follows from it.'),
})

const question = z.strictObject({
  question: z.string().min(1).max(1000).describe("One question in the author's language, clear by itself."),
  options: z.array(option).min(2, INCOMPLETE).max(4, INCOMPLETE),
  variant: z
    .enum(['single', 'multiple'])
    .default('single')
    .describe('single, or multiple when several options can hold together.'),
})

const ask = () =>
  defineTool({
    description:
      'Ask the author what only the author can decide and the work depends on. Put all questions into one call. The author can also answer in their own words. Never ask here whether to make a change.',
    input: z.strictObject({
      questions: z
        .array(question)
        .min(1, INCOMPLETE)
        .max(MAX_ASK_QUESTIONS, TOO_MANY)
        // Each answer is known by the words of its question.
        .refine((all) => new Set(all.map(({ question: words }) => words)).size === all.length, SAME_WORDS),
    }),
    prepare: (input) => ({ questions: normalizeAskQuestions(input) }),
    // Throws, so that a call that does get here fails instead of passing off a made-up answer as
    // the author's.
    run() {
      throw new Error('The author answers this, not the program.')
    },
  })

export const questionTools: ToolFactories = { ask }
