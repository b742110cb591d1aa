/*
 * Defines what a stored report may hold. `version` picks the shape: 4 has the analysis fields
 * beside scope and statistics, while 3 extends the legacy schema with checks that span its lists.
 * Any other version fails to parse. The types are inferred from the schemas, so both change
 * together.
 */
import { z } from 'zod'
import { analysisFields, MAX_ANALYSIS_LENGTH } from './analysis.ts'
import { legacyResearchReportSchema } from './legacy-report.ts'
import { readingScopeSchema } from './reading-scope.ts'
import { researchReportStatisticsSchema } from './statistics.ts'

const markdownReportSchema = z.object({
  ...analysisFields,
  version: z.literal(4),
  scope: readingScopeSchema,
  statistics: researchReportStatisticsSchema,
})

const structuredReportSchema = legacyResearchReportSchema
  .extend({ version: z.literal(3), metadata: analysisFields.metadata })
  .superRefine((report, context) => {
    const refuse = (message: string, ...path: (string | number)[]) =>
      context.addIssue({ code: 'custom', path, message })
    const mechanisms = report.mechanisms ?? []
    const focusStudies = report.focusStudies ?? []
    const stages = report.arcProgression?.stages ?? []

    if (!mechanisms.length && !focusStudies.length) refuse('Include a mechanism or a focused study.')
    const lists = [
      { path: ['mechanisms'], items: mechanisms },
      { path: ['focusStudies'], items: focusStudies },
      { path: ['arcProgression', 'stages'], items: stages },
    ]
    for (const { path, items } of lists) {
      // A new set for each list: a mechanism and a focused study may share an id, two mechanisms
      // may not.
      const ids = new Set<string>()
      for (const [index, { id }] of items.entries()) {
        if (id === undefined) continue
        if (ids.has(id)) refuse('Duplicate identity.', ...path, index, 'id')
        ids.add(id)
      }
    }
    // Stages can refer to mechanisms only; the id of a focused study is refused here, with a path
    // to its place in `mechanismIds`.
    const known = new Set(mechanisms.map(({ id }) => id))
    for (const [index, { mechanismIds }] of stages.entries()) {
      for (const [place, id] of mechanismIds.entries()) {
        if (known.has(id)) continue
        const message = 'The referenced mechanism is not in this report.'
        refuse(message, 'arcProgression', 'stages', index, 'mechanismIds', place)
      }
    }
    // Measured on the JSON, so keys, quotes and escapes use up the limit as well as the words.
    if (JSON.stringify(report).length > MAX_ANALYSIS_LENGTH) {
      refuse('Report analysis exceeds the publication limit.')
    }
  })

/** A report as it is stored, once and for all. */
export const researchReportSnapshotSchema = z.discriminatedUnion('version', [
  markdownReportSchema,
  structuredReportSchema,
])

export type MarkdownReport = z.infer<typeof markdownReportSchema>
export type ResearchReportSnapshot = z.infer<typeof researchReportSnapshotSchema>
