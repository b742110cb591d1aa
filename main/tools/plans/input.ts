/*
 * Defines and checks what may be sent to change a plan: an action, up to eight chapter plans and
 * the fields that belong to the plan as a whole. The shape and length limits of each field come
 * first, then a check across fields weighs the whole input and ties it to the action. Both
 * exported types are derived from the schema, so they change along with it.
 */
import { z } from 'zod'

const MAX_CHAPTERS = 8
const MAX_BYTES = 40_000

const ref = z.string().min(2).max(128)
const words = z.string().max(2000)
const texts = z.array(words).max(30)

const chapterInput = z.strictObject({
  chapter: ref,
  beats: texts,
  goal: words.optional(),
  coreConflict: words.optional(),
  emotionalShift: words.optional(),
  forbiddenReveals: texts.optional(),
  risks: texts.optional(),
  requiredAssets: z.array(ref).max(30).optional(),
  advancesPlotlines: z.array(ref).max(30).optional(),
})

export const planInput = z
  .strictObject({
    action: z.enum(['replace', 'patch', 'clear']),
    chapters: z.array(chapterInput).max(MAX_CHAPTERS).default([]),
    masterArc: z
      .strictObject({
        terminalGoal: words,
        escalation: words,
        setupPayoffs: z.array(z.strictObject({ setup: words, payoff: words })).max(30),
        plotlineIds: z.array(ref).max(30),
      })
      .partial()
      .optional(),
    selectedDirection: words.optional(),
  })
  .superRefine(({ action, ...plan }, context) => {
    const refuse = (field: string, message: string) =>
      context.addIssue({ code: 'custom', path: [field], message })
    const { chapters, masterArc, selectedDirection } = plan
    // Measures UTF-8 bytes, not characters, and is needed besides the field limits: one chapter
    // with 30 beats of 2000 characters passes those, yet comes to over 60,000 bytes.
    if (Buffer.byteLength(JSON.stringify(plan)) > MAX_BYTES)
      refuse('chapters', 'Plan input exceeds 40 KB; split the plan into smaller groups.')
    if (action !== 'clear') {
      if (!chapters.length) refuse('chapters', 'Provide chapter plans.')
      return
    }
    if (chapters.length) refuse('chapters', 'Clear takes no chapters.')
    if (masterArc || selectedDirection) refuse('masterArc', 'Clear takes no plan fields.')
  })

export type PlanInput = z.output<typeof planInput>
export type ChapterPlanInput = PlanInput['chapters'][number]
