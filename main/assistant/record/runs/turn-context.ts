import { z } from 'zod'
import { aiAgentTaskReferenceSchema, readEarlierReference } from '../../../../shared/assistant/references.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import type { Connection } from '../../../runtime/index.ts'

/** A template of an earlier version that can't be one any more is no reason to refuse the run. */
function todaysReference(given: unknown): unknown {
  const ref = readEarlierReference(given)
  return ref === given ? [ref] : (aiAgentTaskReferenceSchema.safeParse(ref).data ?? [])
}

/** What a turn was asked with. It is kept with the run: whoever goes on with it later finds the same. */
const runTurnContextSchema = z.object({
  /** Null when the author chose no model for this message. */
  model: z.object({ providerId: z.string(), modelId: z.string() }).nullable(),
  language: z.string(),
  enabledSkillNames: z.array(z.string()),
  references: z.preprocess(
    (given) => (Array.isArray(given) ? given.flatMap(todaysReference) : given),
    z.array(aiAgentTaskReferenceSchema),
  ),
  commandInvocation: z
    .object({ slug: z.string(), skillId: z.string(), displayName: z.string(), description: z.string() })
    .nullish(),
  creationToolMode: z.enum(['blank', 'template', 'legacy']),
  ephemeralResearchInput: z.literal(1).optional(),
})

export type RunTurnContext = z.infer<typeof runTurnContextSchema>

/** Null when there is none, or none that can be read: such a run can't be continued. */
export function readRunTurnContext(connection: Connection, runId: string): RunTurnContext | null {
  const json = connection
    .prepare('SELECT turn_context_json FROM ai_assistant_runs WHERE id = ?')
    .pluck()
    .get(runId) as string | null | undefined
  return runTurnContextSchema.safeParse(parsedRecord(json ?? null)).data ?? null
}
