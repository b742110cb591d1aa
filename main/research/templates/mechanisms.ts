/*
 * Keeps the list of mechanisms in a template draft and turns a draft into template content.
 * putMechanism and removeMechanism take the present list and return a new one, so saving it is up
 * to the caller, and both refuse a change that would leave a mechanism depending on one outside
 * the list. compileTemplate makes a section of each mechanism, a beat of those with a time, and
 * works out the phases from the beats.
 */
import { z } from 'zod'
import {
  NARRATIVE_ROLES,
  SECTION_CATEGORIES,
  storyProgress,
  type TemplateContent,
  type TemplateStructure,
} from '../../../shared/templates/index.ts'
import { DocumentError } from '../../assistant/calls/index.ts'
import type { NarrativeLanguage } from '../../runtime/index.ts'
import type { TemplateDraft } from './drafts.ts'

// A mechanism is why a design works: a section of the template and, where it has a time, a beat of the story.

const PHASES: Record<string, Record<NarrativeLanguage, string>> = {
  opening: { 'zh-CN': '开端', 'en-US': 'Opening' },
  development: { 'zh-CN': '发展', 'en-US': 'Development' },
  turn: { 'zh-CN': '转折', 'en-US': 'Turn' },
  climax: { 'zh-CN': '高潮', 'en-US': 'Climax' },
  ending: { 'zh-CN': '结局', 'en-US': 'Ending' },
}
/**
 * Bounds both the mechanisms of a template and the prerequisites that one of them can name.
 */
const MOST = 12

export const mechanismInput = z
  .strictObject({
    title: z.string().trim().min(1).max(160),
    description: z.string().trim().min(1).max(20_000),
    category: z.enum(SECTION_CATEGORIES),
    mechanismRole: z.enum(['core', 'supporting']).default('core'),
    phase: z.enum(Object.keys(PHASES) as [string, ...string[]]).optional(),
    start: storyProgress.optional(),
    end: storyProgress.optional(),
    narrativeRole: z.enum(NARRATIVE_ROLES).optional(),
    afterMechanismIds: z.array(z.string().max(80)).max(MOST).default([]),
  })
  .refine(
    ({ phase, start, end, narrativeRole }) => {
      // compileTemplate needs the whole set to make a beat, yet looks only at phase to decide
      // whether a prerequisite has one. A phase without its times would therefore give a beat
      // whose "after" points at nothing.
      const given = [phase, start, end, narrativeRole].filter((field) => field !== undefined).length
      return given === 0 || given === 4
    },
    { path: ['phase'], message: 'Supply phase, start, end and narrativeRole together, or none of them.' },
  )

/**
 * Inferred from the parsed output, so mechanismRole and afterMechanismIds are present even where
 * the model left them out.
 */
export type TemplateMechanism = z.infer<typeof mechanismInput> & {
  id: string
  /** Of drafts that an earlier version has begun: what was found in the book, on which this rests. */
  findingIds?: string[]
}

export function putMechanism(
  mechanisms: readonly TemplateMechanism[],
  id: string | null | undefined,
  given: z.infer<typeof mechanismInput>,
): { id: string; mechanisms: TemplateMechanism[] } {
  const known = id ? requireMechanism(mechanisms, id) : undefined
  // Only an addition counts against the limit: with 12 mechanisms in the draft, one of them can
  // still be replaced.
  if (!known && mechanisms.length >= MOST) {
    throw new DocumentError('LIMIT', `A template supports at most ${MOST} mechanisms.`)
  }
  // The input schema has no findingIds, so a replacement must take them over from the old entry or
  // they would be lost.
  const { findingIds } = known ?? {}
  const next = {
    ...given,
    ...(findingIds && { findingIds }),
    id: id ?? `mechanism_${crypto.randomUUID().slice(0, 8)}`,
  }
  // A replacement keeps its place in the list, which is also the order of the compiled sections
  // and beats.
  const all = id ? mechanisms.map((one) => (one.id === id ? next : one)) : [...mechanisms, next]
  // The set holds the new mechanism too, so dependence on itself needs its own test below.
  const ids = new Set(all.map((one) => one.id))
  if (next.afterMechanismIds.some((before) => before === next.id || !ids.has(before))) {
    throw new DocumentError('VALIDATION_FAILED', 'A mechanism depends on a missing or identical mechanism.')
  }
  return { id: next.id, mechanisms: all }
}

export function removeMechanism(mechanisms: readonly TemplateMechanism[], id: string): TemplateMechanism[] {
  requireMechanism(mechanisms, id)
  if (mechanisms.some(({ afterMechanismIds }) => afterMechanismIds.includes(id))) {
    throw new DocumentError('IN_USE', 'Remove dependent mechanisms or change their prerequisites first.')
  }
  return mechanisms.filter((one) => one.id !== id)
}

export function requireMechanism(mechanisms: readonly TemplateMechanism[], id: string): TemplateMechanism {
  const known = mechanisms.find((one) => one.id === id)
  if (known) return known
  throw new DocumentError('MECHANISM_UNAVAILABLE', 'Mechanism is unavailable in this template draft.')
}

/** The template that a draft would become now. Its store judges whether it can. */
export function compileTemplate(draft: TemplateDraft): TemplateContent {
  const { title, summary, useCases, mechanisms, components, language } = draft
  const beats = mechanisms.flatMap((mechanism) => {
    const { id, phase, start, end, narrativeRole: role } = mechanism
    if (phase === undefined || start === undefined || end === undefined || !role) return []
    const after = mechanism.afterMechanismIds
      .filter((before) => mechanisms.some((one) => one.id === before && one.phase !== undefined))
      .map((before) => `beat_${before}`)
    return [
      { phase, beat: { id: `beat_${id}`, sectionId: id, label: mechanism.title, role, start, end, after } },
    ]
  })
  const phases = Object.entries(PHASES).flatMap(([name, labels]) => {
    // Going through PHASES puts the phases in story order, whatever the order of the mechanisms; a
    // phase without beats is left out.
    const own = beats.filter(({ phase }) => phase === name).map(({ beat }) => beat)
    if (own.length === 0) return []
    // A phase reaches from its earliest start to its latest end, so gaps and overlaps between its
    // beats don't matter.
    const start = Math.min(...own.map((beat) => beat.start))
    return [
      { id: `phase_${name}`, label: labels[language], start, end: Math.max(...own.map((beat) => beat.end)) },
    ]
  })
  const structure: TemplateStructure = {
    scaffoldVersion: 2,
    summary,
    useCases,
    ...(phases.length > 0 && { phases }),
    ...(beats.length > 0 && { beats: beats.map(({ beat }) => beat) }),
    ...components,
  }
  const sections = mechanisms.map((one) => ({
    id: one.id,
    kind: 'method' as const,
    category: one.category,
    title: one.title,
    content: one.description,
    mechanismRole: one.mechanismRole,
  }))
  return { title, sections, structure }
}
