/*
 * Judges the content of a template with Zod and turns what is wrong into issues that name a rule
 * and a field. Sections and structure are first checked by themselves, then against each other in
 * `checkContent`, which the draft, create and save schemas share. A broken rule travels as a
 * `TemplateError` code in a custom issue's params, and `listTemplateIssues` reads it back from
 * there.
 */
import { z } from 'zod'
import { namesOf, validateTemplateScaffold, validateTemplateSections } from './checks.ts'
import {
  TemplateError,
  type TemplateFaultCode,
  type TemplateFaultValues,
  type TemplatePath,
} from './faults.ts'
import {
  TEMPLATE_LIMITS,
  type TemplateBeat,
  type TemplateSection,
  templateSectionSchema,
  type TemplateStructure,
  templateStructureFields,
} from './schema.ts'

// The whole of a template, as it is sent and stored. Pages and main process judge it by the same schema.

type Report = (...fault: ConstructorParameters<typeof TemplateError>) => void

/** Lets a schema name the rule that was broken. */
const reporting =
  <Value>(check: (value: Value, report: Report) => void) =>
  (value: Value, context: z.RefinementCtx<Value>): void =>
    check(value, (...fault) => {
      const { code, values, path, message } = new TemplateError(...fault)
      // The path is relative to the schema that checks. Zod puts the outer fields before it, so
      // [2, 'id'] from the sections comes out as ['sections', 2, 'id'].
      context.addIssue({ code: 'custom', path: [...path], message, params: { fault: code, values } })
    })

export const templateSectionsSchema = z
  .array(templateSectionSchema)
  .max(TEMPLATE_LIMITS.sections)
  .superRefine(
    reporting((sections: TemplateSection[], report) => {
      const ids = sections.map(({ id }) => id)
      // `indexOf` gives the first place of an id, so for a, b, a the third entry is found, 0 being
      // below 2. Later repetitions go unreported until this one is mended.
      const repeated = ids.findIndex((id, index) => ids.indexOf(id) < index)
      if (repeated >= 0) report('sectionRepeated', {}, [repeated, 'id'])
      const length = sections.reduce((sum, { content }) => sum + content.length, 0)
      if (length > TEMPLATE_LIMITS.allContent) report('contentLimit', { limit: TEMPLATE_LIMITS.allContent })
    }),
  )

export const templateStructureSchema = z
  .strictObject(templateStructureFields)
  .superRefine(reporting(checkTimeline))

function checkTimeline({ phases = [], beats = [] }: TemplateStructure, report: Report): void {
  // The key is also the first step of the path. Ids must differ within a list, but a phase and a
  // beat may share one.
  for (const [list, entries] of Object.entries({ phases, beats })) {
    const ids = entries.map(({ id }) => id)
    const repeated = ids.findIndex((id, index) => ids.indexOf(id) < index)
    if (repeated >= 0) report('timelineRepeated', {}, [list, repeated, 'id'])
    for (const [index, { start, end }] of entries.entries())
      if (end < start) report('timelineEnd', {}, [list, index, 'end'])
  }
  // A beat that follows itself is reported here and again as `beatAfter`. An unknown predecessor
  // leads nowhere and so closes no cycle.
  if (isCyclic(beats)) report('timelineCycle', {}, ['beats'])
  const known = new Set(beats.map(({ id }) => id))
  for (const [index, { id, after }] of beats.entries())
    for (const [place, before] of after.entries())
      if (before === id || !known.has(before)) report('beatAfter', {}, ['beats', index, 'after', place])
}

/**
 * Walks depth first along `after`. `visiting` holds the present path, so with a after b and b
 * after a, the walk a, b, a meets a again and returns true. An id must leave `visiting` when its
 * walk ends, or two beats with a common predecessor would look like a cycle; `done` spares walking
 * it twice.
 */
function isCyclic(beats: readonly TemplateBeat[]): boolean {
  const beatOf = new Map(beats.map((beat) => [beat.id, beat]))
  const visiting = new Set<string>()
  const done = new Set<string>()
  const leadsBack = (id: string): boolean => {
    if (visiting.has(id)) return true
    if (done.has(id)) return false
    visiting.add(id)
    const found = (beatOf.get(id)?.after ?? []).some(leadsBack)
    visiting.delete(id)
    done.add(id)
    return found
  }
  return beats.some(({ id }) => leadsBack(id))
}

/**
 * Trimming comes before the minimum, so a title of blanks fails as empty.
 */
const content = {
  title: z.string().trim().min(1).max(TEMPLATE_LIMITS.title),
  sections: templateSectionsSchema,
  structure: templateStructureSchema.nullable(),
}

export interface TemplateContent {
  title: string
  sections: TemplateSection[]
  structure: TemplateStructure | null
}

type Parts = Pick<TemplateContent, 'sections' | 'structure'>

/** What of its parts has to fit together. */
function checkContent({ sections, structure }: Parts, report: Report): void {
  if (!structure) return report('noStructure', {}, ['structure'])
  // The first fault thrown ends this block, so one in the scaffold hides those of the sections.
  // The beats below are checked all the same.
  try {
    const ids = sections.map(({ id }) => id)
    validateTemplateScaffold(structure, ids)
    validateTemplateSections(sections, namesOf(structure))
  } catch (error) {
    if (!(error instanceof TemplateError)) throw error
    report(error.code, error.values, error.path.length ? error.path : ['structure'])
  }
  const sectionIds = new Set(sections.map(({ id }) => id))
  for (const [index, { sectionId }] of (structure.beats ?? []).entries())
    if (sectionId !== undefined && !sectionIds.has(sectionId))
      report('beatSection', {}, ['structure', 'beats', index, 'sectionId'])
}

const checked = reporting<Parts>(checkContent)

export const templateDraftSchema = z.strictObject(content).superRefine(checked)

/** The page makes the intent: sent again, it is the same template. */
export const templateCreateSchema = z.strictObject({ intentId: z.uuid(), ...content }).superRefine(checked)

export const templateSaveSchema = z
  .strictObject({
    id: z.uuid(),
    /** Of the content that editing began with. */
    expectedContentHash: z.string().regex(/^[0-9a-f]{64}$/),
    ...content,
  })
  .superRefine(checked)

/** A rule that the author has broken, and the field that it is about. */
export interface TemplateIssue {
  path: TemplatePath
  /** A text is empty that must not be, too long, or what stands there is of the wrong kind. */
  code: TemplateFaultCode | 'empty' | 'tooLong' | 'tooMany' | 'wrong'
  values: TemplateFaultValues
  /** For the assistant's model. */
  message: string
}

/** Why this can't be saved yet, for whoever leads its author to the field. */
export function listTemplateIssues(draft: unknown): TemplateIssue[] {
  const { error } = templateDraftSchema.safeParse(draft)
  return (error?.issues ?? []).map((issue): TemplateIssue => {
    const path = issue.path as (string | number)[]
    const { message } = issue
    if (issue.code === 'custom') {
      // Custom issues are taken to come from `reporting`. A plain `refine` added to these schemas
      // would bring no params and make this line throw.
      const { fault, values } = issue.params as { fault: TemplateFaultCode; values: TemplateFaultValues }
      return { path, message, code: fault, values }
    }
    if (issue.code === 'too_big') {
      const code = issue.origin === 'string' ? 'tooLong' : issue.origin === 'array' ? 'tooMany' : 'wrong'
      return { path, message, code, values: { limit: Number(issue.maximum) } }
    }
    // A string below its minimum counts as empty, which holds while that minimum is 1. A list that
    // is too short becomes 'wrong'.
    const isEmpty = issue.code === 'too_small' && issue.origin === 'string'
    return { path, message, code: isEmpty ? 'empty' : 'wrong', values: {} }
  })
}
