/*
 * Turns what a model proposes for a template into a new, validated source of sections and
 * structure. normalizeTemplateChanges and withIds take unknown values and hand back what they
 * cannot read, so they can run ahead of the strict schema, which would refuse a misplaced field.
 * applyTemplateChanges takes changes of the parsed type and merges them into the source. All of
 * them work on copies and leave their arguments as they were. Refusals are thrown as ZodError,
 * whether they come from a schema or from the code here.
 */
import { z } from 'zod'
import { isRecord } from '../../../shared/json.ts'
import {
  TEMPLATE_ASSET_GROUPS,
  type TemplateAssetGroup,
  type TemplateSection,
  templateSectionSchema,
  type TemplateStructure,
  templateStructureFields,
  templateStructureSchema,
  templateSectionsSchema,
} from '../../../shared/templates/index.ts'
import { type Env, systemEnv } from '../../runtime/index.ts'

// How the assistant changes a template for one novel: it sends what is new, and everything else stays.

type Source = { sections: TemplateSection[]; structure: TemplateStructure | null }

/**
 * Strict at each level written here: an unknown key is refused, not dropped. The products use the
 * same field definitions as the template structure, but each may be left out.
 */
export const templateChangesSchema = z.strictObject({
  sections: z
    .strictObject({
      upsert: z.array(templateSectionSchema).max(64).optional(),
      removeIds: z.array(z.string()).max(64).optional(),
    })
    .optional(),
  products: z.strictObject(templateStructureFields).partial().optional(),
})
export type TemplateChanges = z.infer<typeof templateChangesSchema>

type Fields = Record<string, unknown>

/** Puts what a model has set one level too high into its place. What it has given twice is refused. */
export function normalizeTemplateChanges(value: unknown): unknown {
  if (!isRecord(value) || (value.products !== undefined && !isRecord(value.products))) return value
  const changes: Fields = { ...value }
  const products: Fields = { ...value.products }
  // This pass must come first: it may bring assetTemplates itself into products, where the next
  // one looks for it.
  moveInto(products, changes, Object.keys(templateStructureFields), ['products'], 'Product')
  // An assetTemplates that is no record stays as it is, for the schema to refuse; spreading it
  // would hide the mistake.
  if (products.assetTemplates === undefined || isRecord(products.assetTemplates)) {
    const assets: Fields = { ...products.assetTemplates }
    const place = ['products', 'assetTemplates']
    moveInto(assets, products, Object.keys(TEMPLATE_ASSET_GROUPS), place, 'Asset category')
    if (Object.keys(assets).length) products.assetTemplates = assets
  }
  // Without any product, no empty products field is added.
  return Object.keys(products).length ? { ...changes, products } : changes
}

function moveInto(target: Fields, from: Fields, names: string[], place: string[], what: string): void {
  for (const name of names) {
    if (!(name in from)) continue
    if (name in target) {
      const message = `${what} is supplied in two locations; provide one intended value.`
      throw new z.ZodError([{ code: 'custom', path: [...place, name], message, input: undefined }])
    }
    target[name] = from[name]
    // The misplaced key has to go, or the strict schema would still refuse it in its old place.
    delete from[name]
  }
}

/** Lists whose entries have ids, and by what an entry is known that comes without one. */
const NAMED_BY = {
  volumesOutlineTemplate: ['volumeNumber'],
  plotlinesTemplate: ['name'],
  relationshipsTemplate: ['from', 'to', 'label'],
  tasksTemplate: ['title'],
  skillsTemplate: ['name'],
} as const

/** Models leave out the ids of what they write anew: it keeps that of its namesake, or gets one. */
export function withIds(changes: unknown, source: TemplateStructure | null, env: Env = systemEnv): unknown {
  if (!isRecord(changes) || !isRecord(changes.products)) return changes
  const products: Fields = { ...changes.products }
  const complete = (list: unknown, known: readonly Fields[] = [], names: readonly string[]) => {
    if (!Array.isArray(list)) return list
    const items: unknown[] = list
    // Ids already in the list are gathered before any is given out, so an early entry cannot take
    // one that a later entry carries.
    const taken = new Set(items.map((item) => isRecord(item) && item.id))
    return items.map((item) => {
      if (!isRecord(item) || item.id !== undefined) return item
      const namesake = known.find(
        (other) => !taken.has(other.id) && names.every((name) => other[name] === item[name]),
      )
      const id = namesake?.id ?? env.uuid()
      // Two new tasks titled "Ask" both match an old t1; the first takes it, and from here on the
      // second no longer finds it and gets a new id.
      taken.add(id)
      return { id, ...item }
    })
  }
  for (const [field, names] of Object.entries(NAMED_BY))
    if (field in products)
      products[field] = complete(products[field], source?.[field as keyof typeof NAMED_BY], names)
  // Assets are matched by name within their own category only; the same name in another one is no
  // namesake.
  if (isRecord(products.assetTemplates))
    products.assetTemplates = Object.fromEntries(
      Object.entries(products.assetTemplates).map(([group, list]) => [
        group,
        complete(list, source?.assetTemplates?.[group as TemplateAssetGroup], ['name']),
      ]),
    )
  return { ...changes, products }
}

const changedSource = z.object({ sections: templateSectionsSchema, structure: templateStructureSchema })

/** Each field that is given takes the place of the whole old one; assets go by their categories. */
export function applyTemplateChanges(
  source: Source,
  { sections = {}, products = {} }: TemplateChanges,
): Source {
  const { upsert = [], removeIds = [] } = sections
  const kept = [...source.sections]
  // Removals go before upserts: an id in both lists loses its old place and comes back at the end.
  // An id that is unknown, or named twice in removeIds, is refused.
  for (const id of removeIds) {
    const index = kept.findIndex((section) => section.id === id)
    if (index < 0) throw new z.ZodError([missingSection(id)])
    kept.splice(index, 1)
  }
  for (const section of upsert) {
    const index = kept.findIndex(({ id }) => id === section.id)
    // A known section is replaced where it stands, a new one is appended: a, b, c with upserts of
    // b and d becomes a, new b, c, d.
    kept.splice(index < 0 ? kept.length : index, 1, section)
  }
  const { structure } = source
  // The merged whole is parsed, not just the changes. The assets are spread last, over the
  // products' own assetTemplates, so that categories not mentioned keep their old lists.
  return changedSource.parse({
    sections: kept,
    structure: {
      ...structure,
      ...products,
      ...(products.assetTemplates && {
        assetTemplates: { ...structure?.assetTemplates, ...products.assetTemplates },
      }),
    },
  })
}

/**
 * The path starts at templateChanges, the field of the plan input that holds these changes.
 */
const missingSection = (id: string) => ({
  code: 'custom' as const,
  path: ['templateChanges', 'sections', 'removeIds'],
  message: `Section ${id} does not exist.`,
  input: id,
})
