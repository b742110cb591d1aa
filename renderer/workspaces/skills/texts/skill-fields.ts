import type { SkillDetail, SkillReferenceText } from '../../../../shared/skills/index.ts'

/**
 * All texts of a skill, flat, as "main.bodyMarkdown" or "reference:ink.name": so its form knows of each one whether the author
 * has changed it, and whether others have. A text with nothing in any of its parts is none: whoever takes a reference away
 * empties it.
 */
export type SkillFields = Record<string, string>

export const MAIN = 'main'
const PARTS = ['name', 'description', 'bodyMarkdown'] as const
export type SkillTextPart = (typeof PARTS)[number]

/** One of the texts. The name of the main one is what the skill is called on the screen. */
export interface SkillDocument extends SkillReferenceText {
  id: string
}

export type SkillTexts = Pick<SkillDetail, 'displayName' | 'description' | 'bodyMarkdown' | 'references'>

const partsOf = (id: string, text: SkillReferenceText): SkillFields =>
  Object.fromEntries(PARTS.map((part) => [`${id}.${part}`, text[part]]))

export const fieldsOf = ({ displayName, description, bodyMarkdown, references }: SkillTexts): SkillFields =>
  Object.assign(
    partsOf(MAIN, { name: displayName ?? '', description, bodyMarkdown }),
    ...references.map((reference) => partsOf(`reference:${reference.name}`, reference)),
  )

/** The main text first, then the references in their order. */
export function projectSkillDocuments(fields: SkillFields): SkillDocument[] {
  const ids = new Set(Object.keys(fields).map((field) => field.slice(0, field.lastIndexOf('.'))))
  return Array.from(ids, (id) => {
    const [name = '', description = '', bodyMarkdown = ''] = PARTS.map((part) => fields[`${id}.${part}`])
    return { id, name, description, bodyMarkdown }
  })
}

export const isEmptyDocument = (document: SkillDocument): boolean =>
  PARTS.every((part) => document[part].trim() === '')

export function textsOf(fields: SkillFields) {
  const [main, ...references] = projectSkillDocuments(fields)
  return {
    displayName: main!.name,
    description: main!.description,
    bodyMarkdown: main!.bodyMarkdown,
    references: references
      .filter((reference) => !isEmptyDocument(reference))
      .map(({ name, description, bodyMarkdown }) => ({
        name: name.trim(),
        description: description.trim(),
        bodyMarkdown: bodyMarkdown.trim(),
      })),
  }
}

export const emptyDocument = (id: string): SkillFields =>
  partsOf(id, { name: '', description: '', bodyMarkdown: '' })

/** The id of a reference that the author is about to write. No two of one form have the same. */
export function nextDocumentId(fields: SkillFields): string {
  const numbers = Object.keys(fields).map((field) => Number(/^draft:(\d+)\./.exec(field)?.[1] ?? -1))
  return `draft:${Math.max(-1, ...numbers) + 1}`
}

/** Of a reference that is yet to be saved, an empty part is none: nothing was written there. */
export const withoutEmptyDrafts = (part: SkillFields): Partial<SkillFields> =>
  Object.fromEntries(
    Object.entries(part).map(([field, text]) => [
      field,
      text === '' && field.startsWith('draft:') ? undefined : text,
    ]),
  )

/**
 * What is stored by now, for a form that has begun with `known`: a reference that others have taken away is empty, unless the
 * author has written in it since.
 */
export function fieldsByNow(now: SkillTexts, known: SkillFields, changes: SkillFields): SkillFields {
  const fields = fieldsOf(now)
  for (const { id } of projectSkillDocuments(known)) {
    if (`${id}.name` in fields) continue
    Object.assign(fields, isWritten(id, changes) ? partsOf(id, documentOf(known, id)) : emptyDocument(id))
  }
  return fields
}

const isWritten = (id: string, changes: SkillFields) => PARTS.some((part) => changes[`${id}.${part}`])

/**
 * `now`, with the references that others have taken away since `before` although the author has written in them: of those,
 * `changes` hold only the parts that were changed.
 */
export function withWrittenReferences<Skill extends Pick<SkillDetail, 'references'>>(
  now: Skill,
  before: Skill,
  changes: SkillFields,
): Skill {
  const names = new Set(now.references.map(({ name }) => name))
  const lost = before.references.filter(
    ({ name }) => !names.has(name) && isWritten(`reference:${name}`, changes),
  )
  return { ...now, references: [...now.references, ...lost] }
}

const documentOf = (fields: SkillFields, id: string) =>
  projectSkillDocuments(fields).find((document) => document.id === id)!

/** Which text to show once one is taken away: the open one if that is another, or what stood beside it. */
export function resolveSkillDocumentAfterDelete(
  documents: readonly Pick<SkillDocument, 'id'>[],
  openId: string,
  deletedId: string,
): string {
  if (openId !== deletedId) return openId
  const place = documents.findIndex(({ id }) => id === deletedId)
  return (documents[place + 1] ?? documents[place - 1])?.id ?? MAIN
}
