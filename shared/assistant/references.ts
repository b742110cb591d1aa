import { z } from 'zod'
import { isRecord } from '../json.ts'

const label = z.string().min(1).max(300)
const filled = z.string().min(1)

/** What an author can attach to a message. The label is what the chip in the message says. */
export const aiAgentTaskReferenceSchema = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('research_source'), sourceId: z.uuid(), revisionId: z.uuid(), label }),
  z.strictObject({
    type: z.literal('research_report'),
    reportId: z.uuid(),
    sectionId: z.literal('body'),
    label,
  }),
  z.strictObject({ type: z.literal('template'), templateId: z.uuid(), label }),
  z.strictObject({
    type: z.literal('deconstruction'),
    label,
    url: z.url().max(2048).optional(),
    fileId: filled.optional(),
  }),
  z.object({ type: z.literal('project'), projectId: filled, label: filled }),
  z.object({
    type: z.literal('chapter'),
    projectId: filled,
    chapterId: filled,
    label: filled,
    orderIndex: z.number().int(),
  }),
  /** An empty project names an asset that belongs to no novel. */
  z.object({ type: z.literal('asset'), projectId: z.string(), assetId: filled, label: filled }),
  z.object({ type: z.literal('outline'), projectId: filled, outlineId: filled, label: filled }),
  z.object({
    type: z.literal('selection'),
    projectId: filled,
    chapterId: filled,
    label: filled,
    text: z.string().min(1).max(20_000),
  }),
  z.object({ type: z.literal('latest_written_chapter'), projectId: filled, label: filled }),
  z.object({ type: z.literal('reference_project'), projectId: filled, label: filled }),
])

export type AiAgentTaskReference = z.infer<typeof aiAgentTaskReferenceSchema>

/** A message is about one book, one report and one template at most. The same one may be named again. */
export function pointsAtSeveral(references: readonly AiAgentTaskReference[]): boolean {
  const books = references.flatMap((one) => (one.type === 'research_source' ? one.revisionId : []))
  const reports = references.flatMap((one) => (one.type === 'research_report' ? one.reportId : []))
  const templates = references.flatMap((one) => (one.type === 'template' ? one.templateId : []))
  return [books, reports, templates].some((ids) => new Set(ids).size > 1)
}

/** Earlier versions called a template a blueprint. */
export function readEarlierReference(ref: unknown): unknown {
  if (!isRecord(ref) || ref.type !== 'blueprint' || 'templateId' in ref) return ref
  const { blueprintId: templateId, ...others } = ref
  return { ...others, type: 'template', templateId }
}

/** How the author's message looked while it was written; the model never gets these. */
export type ComposerSegment = { kind: 'text'; text: string } | { kind: 'tag'; ref: AiAgentTaskReference }

export const COMPOSER_SEGMENTS_PART_TYPE = 'data-composer-segments'
