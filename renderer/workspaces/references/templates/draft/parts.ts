import {
  TEMPLATE_ASSET_GROUPS,
  type TemplateAssetGroup,
  type TemplateContent,
  type TemplateStructure,
} from '../../../../../shared/templates/index.ts'

// A template as a flat record of its smallest parts, so that a form can keep, compare and save them one by one: what the
// assistant changes in one field takes nothing from what the author writes in another. `characters:lin.name` is the name of
// the character `lin`, and `characters:lin.place` says where in its list it stands. Null stands for what was taken away.

export type Parts = Record<string, unknown>

/** A template that is being written: it always has a structure. */
export interface TemplateDraft extends TemplateContent {
  structure: TemplateStructure
}

type Item = Record<string, unknown>

interface List {
  /** By which its items are told apart. */
  idField: 'id' | 'key'
  /** What each of them has, even if nothing was written there. */
  blank: Item
  read: (draft: TemplateContent) => readonly Item[] | undefined
}

const inStructure = (
  name: keyof TemplateStructure,
  blank: Item,
  idField: List['idField'] = 'id',
): [string, List] => [
  name,
  { idField, blank, read: ({ structure }) => structure?.[name] as readonly Item[] | undefined },
]

const LISTS = new Map<string, List>([
  [
    'sections',
    {
      idField: 'id',
      blank: { kind: 'method', category: 'other', title: '', content: '' },
      read: ({ sections }) => sections as unknown as Item[],
    },
  ],
  inStructure('templateParameters', { label: '', description: '', defaultValue: '' }, 'key'),
  inStructure('choices', {
    kind: 'omittable',
    label: '',
    purpose: '',
    question: '',
    targetIds: [],
    dependsOn: [],
  }),
  inStructure('relationshipsTemplate', { from: '', to: '', label: '' }),
  inStructure('tasksTemplate', { title: '', goal: '' }),
  inStructure('phases', { label: '', start: 0, end: 0 }),
  inStructure('beats', { label: '', role: 'setup', start: 0, end: 0, after: [] }),
  inStructure('volumesOutlineTemplate', { volumeNumber: 1, title: '' }),
  inStructure('plotlinesTemplate', { name: '' }),
  inStructure('skillsTemplate', { name: '' }),
  ...Object.entries(TEMPLATE_ASSET_GROUPS).map(([group, { type }]): [string, List] => [
    group,
    {
      idField: 'id',
      blank: { type, name: '' },
      read: ({ structure }) =>
        structure?.assetTemplates?.[group as TemplateAssetGroup] as readonly Item[] | undefined,
    },
  ]),
])

/** What stands in no list. */
const SINGLE: Record<string, (draft: TemplateContent) => unknown> = {
  title: ({ title }) => title,
  scaffoldVersion: ({ structure }) => structure?.scaffoldVersion,
  summary: ({ structure }) => structure?.summary,
  useCases: ({ structure }) => structure?.useCases,
  'rulesTemplate.content': ({ structure }) => structure?.rulesTemplate?.content,
  'rulesTemplate.pov': ({ structure }) => structure?.rulesTemplate?.pov,
  'rulesTemplate.guidelines': ({ structure }) => structure?.rulesTemplate?.guidelines,
}

/** A field that was emptied is the same as one that nobody has filled in. */
const valueOf = (value: unknown): unknown =>
  value === undefined || value === '' || (Array.isArray(value) && value.length === 0) ? null : value

export const isSame = (one: unknown, other: unknown): boolean =>
  one === other || (typeof one === 'object' && JSON.stringify(one) === JSON.stringify(other))

export function partsOf(content: TemplateContent): Parts {
  const parts: Parts = {}
  const put = (name: string, value: unknown) => {
    if (valueOf(value) !== null) parts[name] = value
  }
  for (const [name, read] of Object.entries(SINGLE)) put(name, read(content))
  for (const [list, { idField, read }] of LISTS)
    for (const [index, item] of (read(content) ?? []).entries()) {
      // Templates of earlier versions have items without an id.
      const id = item[idField] as string | undefined
      const name = `${list}:${id ?? `${list}-${index}`}`
      parts[`${name}.place`] = index
      for (const [field, value] of Object.entries(item)) if (field !== idField) put(`${name}.${field}`, value)
    }
  return parts
}

/** The template again. What is the same as in `previous` stays the same object, so that nobody draws it anew. */
export function draftOf(parts: Parts, previous?: TemplateDraft): TemplateDraft {
  const items = new Map<string, Map<string, Item>>()
  for (const [name, value] of Object.entries(parts)) {
    const colon = name.indexOf(':')
    if (colon < 0) continue
    const list = name.slice(0, colon)
    const dot = name.indexOf('.', colon)
    const id = name.slice(colon + 1, dot)
    const ofList = items.get(list) ?? new Map<string, Item>()
    items.set(list, ofList)
    const item = ofList.get(id) ?? {}
    ofList.set(id, item)
    item[name.slice(dot + 1)] = value
  }

  const listOf = (list: string): Item[] | undefined => {
    const { blank, idField, read } = LISTS.get(list)!
    const before = previous && read(previous)
    const known = new Map(before?.map((item) => [item[idField], item]))
    const placed = [...(items.get(list) ?? [])]
      // Without a place, others have deleted it while its author was writing there.
      .filter(([, { place }]) => place !== null)
      .sort(([, one], [, other]) => Number(one.place ?? Infinity) - Number(other.place ?? Infinity))
    const now = placed.map(([id, { place: _place, ...fields }]) => {
      const filled = Object.entries(fields).filter(([, value]) => value !== null && value !== undefined)
      return unlessSame({ ...blank, [idField]: id, ...Object.fromEntries(filled) }, known.get(id))
    })
    return now.length > 0 ? (unlessSame(now, before) as Item[]) : undefined
  }
  const assets = Object.keys(TEMPLATE_ASSET_GROUPS).flatMap((group) => {
    const list = listOf(group)
    return list ? [[group, list]] : []
  })
  const rules = {
    content: parts['rulesTemplate.content'] ?? '',
    ...withoutGaps({ pov: parts['rulesTemplate.pov'], guidelines: parts['rulesTemplate.guidelines'] }),
  }
  const hasRules = Object.values(rules).some((text) => text !== '')
  const structure = withoutGaps({
    scaffoldVersion: parts.scaffoldVersion,
    summary: parts.summary ?? '',
    useCases: parts.useCases ?? NO_LINES,
    rulesTemplate: hasRules ? unlessSame(rules, previous?.structure.rulesTemplate) : null,
    assetTemplates:
      assets.length > 0
        ? unlessSame(Object.fromEntries(assets) as Item, previous?.structure.assetTemplates)
        : null,
    ...Object.fromEntries(
      [...LISTS.keys()]
        .filter((list) => list !== 'sections' && !(list in TEMPLATE_ASSET_GROUPS))
        .map((list) => [list, listOf(list)]),
    ),
  })
  return {
    title: (parts.title as string | null | undefined) ?? '',
    sections: (listOf('sections') ?? []) as unknown as TemplateDraft['sections'],
    structure: structure as unknown as TemplateStructure,
  }
}

const NO_LINES: readonly string[] = []

const withoutGaps = (fields: Item): Item =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== null && value !== undefined))

function unlessSame<Value extends object>(now: Value, before: object | undefined): Value {
  if (!before) return now
  const fields = Object.entries(now)
  const isUnchanged =
    fields.length === Object.keys(before).length &&
    fields.every(([field, value]) => isSameValue(value, (before as Item)[field]))
  return isUnchanged ? (before as Value) : now
}

/** Lists of texts are short, and made anew with every blank item. */
const isSameValue = (one: unknown, other: unknown): boolean =>
  one === other || (Array.isArray(one) && one.length === 0 && Array.isArray(other) && other.length === 0)

/** The parts by which `next` differs from `draft`, which `parts` describes. */
export function changesBetween(draft: TemplateDraft, next: TemplateDraft, parts: Parts): Parts {
  const changes: Parts = {}
  for (const [name, read] of Object.entries(SINGLE))
    if (!isSame(valueOf(read(draft)), valueOf(read(next)))) changes[name] = valueOf(read(next))
  for (const [list, { idField, read }] of LISTS) {
    const before = read(draft) ?? []
    const after = read(next) ?? []
    if (before === after) continue
    const placeOf = (item: Item | undefined) =>
      Number(parts[`${list}:${String(item?.[idField])}.place`] ?? NaN)
    const gone = new Map(before.map((item) => [item[idField], item]))
    const kept = new Set(after.map((item) => item[idField]))
    let last = Math.max(-1, ...before.map(placeOf).filter(Number.isFinite))
    for (const [index, item] of after.entries()) {
      const name = `${list}:${String(item[idField])}`
      const known = gone.get(item[idField])
      gone.delete(item[idField])
      if (item === known) continue
      for (const field of new Set([...Object.keys(item), ...Object.keys(known ?? {})]))
        if (field !== idField && (!known || !isSame(valueOf(item[field]), valueOf(known[field]))))
          changes[`${name}.${field}`] = valueOf(item[field])
      if (known) continue
      // One that was only given another name stays where it was.
      const replaced = before[index]
      const isReplaced = replaced !== undefined && !kept.has(replaced[idField])
      changes[`${name}.place`] = isReplaced ? placeOf(replaced) : ++last
    }
    for (const id of gone.keys()) changes[`${list}:${String(id)}.place`] = null
  }
  return changes
}

/** Where in the draft a part stands, as its faults name it. */
export function pathOfPart(draft: TemplateDraft, part: string): string | undefined {
  const [, list, id, field] = /^(.+?):(.+?)\.(.+)$/.exec(part) ?? []
  if (list === undefined) return part === 'title' ? part : `structure.${part}`
  const { idField, read } = LISTS.get(list)!
  const index = (read(draft) ?? []).findIndex((item) => item[idField] === id)
  if (index < 0) return undefined
  const place =
    list === 'sections' ? list : `structure.${list in TEMPLATE_ASSET_GROUPS ? 'assetTemplates.' : ''}${list}`
  return `${place}.${index}.${field}`
}

const NO_TEXTS =
  /\.(place|kind|category|type|when|from|to|after|skillId|sectionId|parameterKey|targetIds|dependsOn|mechanismRole)$|^beats:.*\.role$/

/** Whether a part has words, which must not be replaced unseen. */
export const isText = (part: string): boolean => !NO_TEXTS.test(part)
