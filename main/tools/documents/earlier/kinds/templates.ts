import type { ChangedThing, WorldChange } from '../../../../../shared/assistant/index.ts'
import { isRecord } from '../../../../../shared/json.ts'
import type { Connection } from '../../../../runtime/index.ts'
import { getTemplate } from '../../../../templates/index.ts'
import { draftField, type Fields, fieldsIn, idIn, type StoredDraft, textIn } from './draft.ts'

interface Part {
  name: string
  text: string
}

/** The template first, and then whatever in it has a name: sections, characters, volumes and their chapters. */
export function describeTemplateDraft(connection: Connection, draft: StoredDraft): WorldChange {
  const now = draft.operation === 'create' ? null : getTemplate(connection, idIn(draft, 'templates'))
  const known = now && partsOf({ ...now })
  const parts = partsOf(fieldsIn(draft))
  const given = [...parts].flatMap(([place, part]) => thingOf(part, known && (known.get(place) ?? null)))
  const gone = [...(known ?? [])].flatMap(([place, part]) =>
    parts.has(place) ? [] : thingOf({ ...part, text: '' }, part),
  )
  return { action: now ? 'update' : 'create', things: [...given, ...gone] }
}

/** Nothing of a part that would stay as it is. */
function thingOf({ name, text }: Part, before: Part | null): ChangedThing[] {
  if (before?.name === name && before.text === text) return []
  const fields = [
    ...(before && before.name !== name ? draftField('name', name, { before: before.name }) : []),
    ...(before?.text === text
      ? []
      : draftField('description', text, before ? { before: before.text } : undefined)),
  ]
  return [{ kind: 'template', name, fields }]
}

const NAMES = ['title', 'name', 'label']
/** By which the parts refer to each other, and the times of the story, which repeat its sections. */
const SIGNS = /^(?:key|when|kind|category|type|from|to|mechanismRole|dependsOn|phases|beats)$|ids?$|Key$/i

/** By their places, in which an id stands where there is one: it is the same in any version of the template. */
function partsOf({ title, sections, structure }: Fields): Map<string, Part> {
  const parts = new Map<string, Part>()
  /** Answers what belongs to the part around it. */
  const read = (value: unknown, place: string): string[] => {
    if (Array.isArray(value))
      return value.flatMap((item, index) => read(item, `${place}/${keyOf(item) || index}`))
    if (!isRecord(value)) return textIn(value) ? [textIn(value)] : []
    const named = place ? NAMES.find((field) => textIn(value[field])) : 'title'
    const part = { name: textIn(value[named ?? '']), text: '' }
    if (named) parts.set(place, part)
    const texts = Object.entries(value).flatMap(([field, inner]) =>
      field === named || SIGNS.test(field) ? [] : read(inner, `${place}/${field}`),
    )
    part.text = texts.join('\n\n')
    return named ? [] : texts
  }
  read({ title, structure, sections }, '')
  return parts
}

const keyOf = (item: unknown): string => (isRecord(item) ? textIn(item.id) || textIn(item.key) : '')
