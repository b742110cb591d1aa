/*
 * Reads and edits the components of a template draft as values in memory. A change returns a new
 * TemplateComponents and leaves the given one as it was, so the caller has to save the result.
 * Most kinds are first resolved to a Place, which joins the current list with its schema, its
 * limit and a function that puts a changed list back. Rules bypass this, being a single object.
 * Replacing and removing both start from findComponent and then match the found object by
 * identity.
 */
import type { z } from 'zod'
import { isRecord } from '../../../shared/json.ts'
import {
  TEMPLATE_ASSET_GROUPS,
  TEMPLATE_LIMITS,
  type TemplateAssetGroup,
  templateAssetSchema,
  templateChoiceSchema,
  templateParameterSchema,
  templatePlotlineSchema,
  templateRelationshipSchema,
  templateRulesSchema,
  templateSkillSchema,
  templateTaskSchema,
  templateVolumeSchema,
} from '../../../shared/templates/index.ts'
import { DocumentError } from '../../assistant/calls/index.ts'
import type { TemplateComponents } from './drafts.ts'

export const COMPONENT_KINDS = [
  'rules',
  'parameter',
  'choice',
  'asset',
  'relationship',
  'plotline',
  'volume',
  'task',
  'skill',
] as const
export type ComponentKind = (typeof COMPONENT_KINDS)[number]
export type Component = Record<string, unknown> & { id?: string }

/** Rules stand alone, and assets are kept by their types. */
const LISTS = {
  parameter: ['templateParameters', templateParameterSchema, TEMPLATE_LIMITS.parameters],
  choice: ['choices', templateChoiceSchema, TEMPLATE_LIMITS.choices],
  relationship: ['relationshipsTemplate', templateRelationshipSchema, TEMPLATE_LIMITS.relationships],
  plotline: ['plotlinesTemplate', templatePlotlineSchema, TEMPLATE_LIMITS.plotlines],
  volume: ['volumesOutlineTemplate', templateVolumeSchema, TEMPLATE_LIMITS.volumes],
  task: ['tasksTemplate', templateTaskSchema, TEMPLATE_LIMITS.tasks],
  skill: ['skillsTemplate', templateSkillSchema, TEMPLATE_LIMITS.skills],
} as const satisfies Partial<Record<ComponentKind, readonly [keyof TemplateComponents, z.ZodType, number]>>

/**
 * The list that one component belongs to. Calling with returns the whole components around a
 * changed list and does not alter the old ones.
 */
interface Place {
  schema: z.ZodType
  most: number
  items: Component[]
  with(items: Component[]): TemplateComponents
}

/**
 * An asset's type decides its group, so type is required for assets and ignored for the other
 * kinds. An unknown type is refused before any list is read.
 */
function placeOf(components: TemplateComponents, kind: keyof typeof LISTS | 'asset', type?: unknown): Place {
  if (kind !== 'asset') {
    const [field, schema, most] = LISTS[kind]
    const items = (components[field] ?? []) as Component[]
    return { schema, most, items, with: (next) => withField(components, field, next) }
  }
  const groups = Object.entries(TEMPLATE_ASSET_GROUPS)
  const [group, { max }] =
    groups.find(([, one]) => one.type === type) ?? refuse('Asset blueprint needs a valid type.')
  const all = components.assetTemplates ?? {}
  return {
    schema: templateAssetSchema,
    most: max,
    items: (all[group as TemplateAssetGroup] ?? []) as Component[],
    // Two layers are rebuilt here. When the last asset of a group goes, the inner call drops the
    // group, and if no other group is left the outer call drops assetTemplates as well.
    with: (next) =>
      withField(components, 'assetTemplates', withField(all, group as TemplateAssetGroup, next)),
  }
}

/** Empty lists and objects are left out. */
function withField<Whole extends object>(whole: Whole, field: keyof Whole, value: unknown): Whole {
  const next = { ...whole, [field]: value }
  // Object.keys counts the entries of an array as well as the fields of an object, so [] and {}
  // both give 0 and one test serves both.
  if (Object.keys(value as object).length === 0) delete next[field]
  return next
}

/**
 * A parameter is known by its key, which is why putComponent refuses to change that key in an
 * update.
 */
const idOf = (kind: ComponentKind, { id, key }: Component): unknown => (kind === 'parameter' ? key : id)

/**
 * Rules get the fixed id 'rules' on a copy, so the lookup by id works for them too. Assets of all
 * groups come as one flat list.
 */
export function listComponents(components: TemplateComponents, kind: ComponentKind): Component[] {
  if (kind === 'rules') return components.rulesTemplate ? [{ ...components.rulesTemplate, id: 'rules' }] : []
  if (kind === 'asset') return Object.values(components.assetTemplates ?? {}).flat() as Component[]
  return placeOf(components, kind).items
}

export const findComponent = (
  components: TemplateComponents,
  kind: ComponentKind,
  id: string,
): Component | undefined => listComponents(components, kind).find((one) => idOf(kind, one) === id)

/** What the model needs to find a component again. */
export const summaryOf = (kind: ComponentKind, component: Component) => ({
  componentId: idOf(kind, component),
  title: [component.title, component.label, component.name].find((text) => typeof text === 'string'),
})

/** Adds a component, or puts it in the place of the one with this id. */
export function putComponent(
  components: TemplateComponents,
  kind: ComponentKind,
  id: string | null | undefined,
  given: Component,
): { id: string; components: TemplateComponents } {
  // Rules are replaced as a whole and any id is ignored, so a field left out of the new rules is
  // gone.
  if (kind === 'rules') {
    return { id: 'rules', components: { ...components, rulesTemplate: templateRulesSchema.parse(given) } }
  }
  const known = id ? findComponent(components, kind, id) : undefined
  if (id && !known) refuse('Component is unavailable in this template draft.')
  // Without this check a second parameter with the same key would be appended, and the key would
  // no longer tell the two apart.
  if (kind === 'parameter' && !id && findComponent(components, kind, String(given.key))) {
    refuse('Parameter exists; update it with its returned componentId.')
  }
  if (kind === 'parameter' && id && given.key !== id) {
    refuse('A parameter key cannot be renamed; remove it and add a new one.')
  }
  // The type selects the list. With a changed type the known asset would be sought in another
  // group's list, where nothing would match and the update would be lost.
  if (kind === 'asset' && known && known.type !== given.type) {
    refuse('An asset blueprint cannot change type; remove it and add a new one.')
  }
  const place = placeOf(components, kind, given.type)
  // Later spreads win: defaults, then the given fields, then the id, so an id inside the component
  // itself has no effect. A choice sent without targetIds gets [], and a new one gets an id such
  // as choice_1a2b3c4d.
  const next = place.schema.parse(
    kind === 'parameter' ? given : { ...DEFAULTS[kind], ...given, id: id ?? newId(kind) },
  ) as Component
  // The limit counts only additions. With a limit of 10, a list of 10 can still have a component
  // replaced, but an eleventh is refused.
  if (!known && place.items.length >= place.most) refuse(`Too many ${kind} components in this template.`)
  // A replaced component keeps its position, and a new one goes to the end.
  const items = known ? place.items.map((one) => (one === known ? next : one)) : [...place.items, next]
  return { id: String(idOf(kind, next)), components: place.with(items) }
}

const DEFAULTS: Partial<Record<ComponentKind, object>> = { choice: { targetIds: [], dependsOn: [] } }

/** Texts name choices by their ids, so these are names. */
const newId = (kind: ComponentKind): string => `${kind}_${crypto.randomUUID().slice(0, 8)}`

export function removeComponent(
  components: TemplateComponents,
  kind: ComponentKind,
  id: string,
): TemplateComponents {
  const known =
    findComponent(components, kind, id) ?? refuse('Component is unavailable in this template draft.')
  if (kind === 'rules') {
    const { rulesTemplate: _, ...others } = components
    return others
  }
  // The type comes from the stored component, so the caller needs no more than kind and id to
  // remove an asset.
  const place = placeOf(components, kind, known.type)
  return place.with(place.items.filter((one) => one !== known))
}

/** Models also send a component as `{ kind, value }`. */
export const unwrapped = (component: unknown): unknown =>
  isRecord(component) &&
  isRecord(component.value) &&
  Object.keys(component).every((key) => key === 'kind' || key === 'value')
    ? component.value
    : component

/**
 * The return type never lets callers write it after ?? and keep the narrowed type of the left
 * side.
 */
function refuse(message: string): never {
  throw new DocumentError('VALIDATION_FAILED', message)
}
