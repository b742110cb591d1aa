import { z } from 'zod'
import {
  type JsonSchema,
  normalizeToolInput,
  toolInputIssues,
  toolInputSchema,
} from '../../../../shared/assistant/tool-input/index.ts'
import { isRecord } from '../../../../shared/json.ts'
import { DocumentError } from '../../../assistant/calls/index.ts'
import {
  CHANGESET_ITEMS,
  CHANGESET_SECTIONS,
  type ChangesetSection,
  type ChapterStoryChangeset,
  chapterStoryChangeset,
  type ChapterStoryPreparation,
} from '../../../story/index.ts'
import { parseDocumentYaml, serializeDocumentYaml } from '../../yaml/parse.ts'

/** For the text of a draft, and for what a chapter had when it was begun. */
export const CHAPTER_SYNC_DOCUMENT_MAX_CHARS = 200_000

/** What a record says of itself until somebody has decided on it. */
const UNDECIDED = 'REVIEW_REQUIRED'

type Fields = Record<string, unknown>

/** A changeset while it is being made, with ids for references. */
type StagedChangeset = Record<ChangesetSection, Fields[]> & { appearingAssetRefs: string[] | null }

/** The fields by which an item names the record that it speaks of. */
export const KEYS: Readonly<Record<ChangesetSection, readonly string[]>> = {
  events: ['eventRef'],
  states: ['assetRef', 'facet'],
  knowledge: ['characterRef', 'claimRef'],
  awareness: ['characterRef', 'eventRef'],
  plotlines: ['plotlineRef'],
}

/** One undecided item for each record of the chapter, in the order of its lists. */
export function chapterSyncSkeleton(chapter: ChapterStoryPreparation): string {
  const lists = CHANGESET_SECTIONS.map((section) => [
    section,
    chapter[section].map((record) => ({
      disposition: UNDECIDED,
      ...Object.fromEntries(KEYS[section].map((key) => [key, (record as unknown as Fields)[key]])),
    })),
  ])
  return serializeDocumentYaml({ ...Object.fromEntries(lists), appearingAssetRefs: null })
}

let latest: { text: string; staged: StagedChangeset } | undefined

/** The latest is kept: a draft is read when its submission is prepared, and again when it is written. Nobody changes it. */
export function readStaged(text: string): StagedChangeset {
  if (latest?.text !== text)
    latest = { text, staged: parseDocumentYaml(text, CHAPTER_SYNC_DOCUMENT_MAX_CHARS) as StagedChangeset }
  return latest.staged
}

/** Refuses a changeset that is not finished, or not well formed. */
export function checkChangeset(staged: StagedChangeset): ChapterStoryChangeset {
  const { success, data, error } = chapterStoryChangeset.safeParse(staged)
  if (success) return data
  throw new DocumentError(
    'VALIDATION_FAILED',
    'Fix the changeset fields. Every old record needs keep, revise or retract; new records use create.',
    { issues: toolInputIssues(error) },
  )
}

/** Models that must name every field say null of those of which they say nothing. */
function withoutNull(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutNull)
  if (!isRecord(value)) return value
  const said = Object.entries(value).filter(([, member]) => member !== null)
  return Object.fromEntries(said.map(([name, member]) => [name, withoutNull(member)]))
}

const schemas = new Map<ChangesetSection, JsonSchema>()

/** Repaired as the input of any tool is. A field that a record doesn't have stays, and is refused by its name. */
function repaired(section: ChangesetSection, change: Fields): Fields {
  const schema = schemas.get(section) ?? toolInputSchema(CHANGESET_ITEMS[section])
  schemas.set(section, schema)
  const { value, ignoredFields } = normalizeToolInput(change, schema)
  return ignoredFields.length ? change : (value as Fields)
}

/** Refuses an item that could not be submitted. `op` says which step of a call brings it. */
function checkChapterSyncChange(section: ChangesetSection, change: Fields, op?: number): void {
  const { error } = CHANGESET_ITEMS[section].safeParse(change)
  if (!error) return
  const issues = toolInputIssues(error).map((issue) => ({
    ...issue,
    field: [op === undefined ? section : `ops.${op}.change`, issue.field].filter(Boolean).join('.'),
  }))
  throw new DocumentError('VALIDATION_FAILED', `Correct the ${section} change before staging.`, { issues })
}

/** Where in its lists a changeset still has records that nobody has decided on. */
export function undecidedItems(changeset: StagedChangeset): Partial<Record<ChangesetSection, number[]>> {
  const found = CHANGESET_SECTIONS.map(
    (section) =>
      [
        section,
        changeset[section].flatMap(({ disposition }, index) => (disposition === UNDECIDED ? index : [])),
      ] as const,
  )
  return Object.fromEntries(found.filter(([, indexes]) => indexes.length))
}

const MAX_CHANGE_BYTES = 8000
const sections = z.enum([...CHANGESET_SECTIONS, 'appearingAssetRefs'])

/** One step of staging. What a change holds is checked by its list: all their schemas would travel with each request. */
const operation = z
  .strictObject({
    section: sections,
    action: z.enum(['set', 'append', 'remove']),
    index: z.int().min(0).optional(),
    change: z
      .record(z.string(), z.unknown())
      .optional()
      .describe('One record, as in the example of prepare_chapter_sync.'),
    appearingAssetRefs: z.array(z.string()).nullable().optional(),
  })
  .superRefine(({ section, action, index, change, appearingAssetRefs }, context) => {
    const refuse = (field: string, message: string) =>
      context.addIssue({ code: 'custom', path: [field], message })
    if (section === 'appearingAssetRefs') {
      if (action !== 'set' || appearingAssetRefs === undefined || index !== undefined || change)
        refuse('section', 'Set appearingAssetRefs with an array or null only.')
      return
    }
    if (appearingAssetRefs?.length) refuse('appearingAssetRefs', 'This field is only for appearingAssetRefs.')
    if ((action === 'append') === (index !== undefined))
      refuse('index', 'Set/remove require an index; append omits it.')
    if ((action === 'remove') === (change !== undefined))
      refuse('change', 'Set/append require a change; remove omits it.')
    if (change && Buffer.byteLength(JSON.stringify(change)) > MAX_CHANGE_BYTES)
      refuse('change', 'Stage one change of at most 8 KB.')
  })

const indexes = z.array(z.int().min(0)).optional()

export const stagedChanges = z.strictObject({
  ref: z.string().min(2).max(32),
  ops: z.array(operation).max(50).optional(),
  keep: z
    .strictObject({
      events: indexes,
      states: indexes,
      knowledge: indexes,
      awareness: indexes,
      plotlines: indexes,
    })
    .optional(),
})
type StagedChanges = z.output<typeof stagedChanges>

/**
 * The changeset after these steps, all of them. Indexes mean the lists as they were before. A change at the place of a
 * record need not name that record again.
 */
export function stageChanges(
  before: StagedChangeset,
  { ops = [], keep = {} }: StagedChanges,
  resolve: (change: Fields) => Fields,
): StagedChangeset {
  const lists = new Map(
    CHANGESET_SECTIONS.map((section) => [section, [...before[section]] as (Fields | null)[]]),
  )
  const touched = new Set<string>()
  const at = (section: ChangesetSection, index: number): Fields => {
    const item = before[section][index]
    const place = `${section}[${index}]`
    if (!item)
      throw new DocumentError(
        'INVALID_INDEX',
        `The draft has no ${place}: ${section} has ${before[section].length} records. Indexes begin at 0.`,
      )
    if (touched.has(place))
      throw new DocumentError('INVALID_INDEX', `This call changes ${place} twice. Send one change for it.`)
    touched.add(place)
    return item
  }
  const keyOf = (section: ChangesetSection, item: Fields) =>
    Object.fromEntries(KEYS[section].flatMap((key) => (key in item ? [[key, item[key]]] : [])))
  let { appearingAssetRefs } = before
  for (const [step, { section, action, index, change, ...op }] of ops.entries()) {
    if (section === 'appearingAssetRefs') {
      const { appearingAssetRefs: refs } = resolve({ appearingAssetRefs: op.appearingAssetRefs })
      appearingAssetRefs = (refs as string[] | null) ?? appearingAssetRefs
      continue
    }
    const item = index === undefined ? undefined : at(section, index)
    const list = lists.get(section)!
    if (action === 'remove') {
      list[index!] = null
      continue
    }
    const isNew = change!.disposition === 'create'
    const said = resolve(repaired(section, withoutNull(change!) as Fields))
    const next = { ...(item && !isNew && keyOf(section, item)), ...said }
    checkChapterSyncChange(section, next, step)
    if (action === 'set') list[index!] = next
    else list.push(next)
  }
  for (const section of CHANGESET_SECTIONS) {
    for (const index of keep[section] ?? []) {
      const kept = { disposition: 'keep', ...keyOf(section, at(section, index)) }
      checkChapterSyncChange(section, kept)
      lists.get(section)![index] = kept
    }
  }
  const staged = [...lists].map(([section, list]) => [section, list.filter((item) => item !== null)])
  return { ...(Object.fromEntries(staged) as Record<ChangesetSection, Fields[]>), appearingAssetRefs }
}
