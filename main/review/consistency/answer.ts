/*
 * Checks a model's findings entry by entry: one without a known type or a quote becomes null,
 * while other bad fields fall back to defaults, such as 2 for severity.
 */
import { z } from 'zod'
import { FINDING_TYPES } from '../../../shared/review/index.ts'

/** One bad entry would otherwise cost the whole answer. */
const rawFinding = z
  .object({
    type: z.enum(FINDING_TYPES),
    severity: z.number().catch(2),
    quote: z.string(),
    evidence: z
      .object({ chapter: z.number().nullable().catch(null), note: z.string().catch('') })
      .catch({ chapter: null, note: '' }),
    suggestion: z.string().catch(''),
  })
  .nullable()
  .catch(null)

export const consistencyReviewPayloadSchema = z.object({ findings: z.array(rawFinding) })

export type RawFinding = NonNullable<z.infer<typeof rawFinding>>

/**
 * Rounds first, then keeps to 1 through 3: 2.6 gives 3, and 0 gives 1.
 */
export const clampSeverity = (severity: number): number => Math.min(3, Math.max(1, Math.round(severity)))
