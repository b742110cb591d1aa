import type { TemplateDraft } from './parts.ts'

// Fields are named by where they stand, as in `structure.beats.3.label`: a text stays the same from one drawing to the next.

export type TemplateEdit = (draft: TemplateDraft) => TemplateDraft

type Tree = Record<string | number, unknown>

const changeAt = (whole: unknown, steps: readonly string[], change: (value: unknown) => unknown): unknown => {
  const [step, ...rest] = steps
  if (step === undefined) return change(whole)
  const copy = (Array.isArray(whole) ? [...(whole as unknown[])] : { ...(whole as Tree | undefined) }) as Tree
  copy[step] = changeAt(copy[step], rest, change)
  return copy
}

export const edit =
  (at: string, change: (value: unknown) => unknown): TemplateEdit =>
  (draft) =>
    changeAt(draft, at.split('.'), change) as TemplateDraft

export const put = (at: string, value: unknown): TemplateEdit => edit(at, () => value)

export const append = (list: string, item: object): TemplateEdit =>
  edit(list, (items) => [...((items as object[] | undefined) ?? []), item])

export const removeAt = (at: string): TemplateEdit => {
  const index = Number(at.slice(at.lastIndexOf('.') + 1))
  return edit(at.slice(0, at.lastIndexOf('.')), (items) =>
    (items as unknown[]).filter((_, place) => place !== index),
  )
}

/** Whether something else of the template points at it, and would point at nothing. */
export function isPointedAt({ structure }: TemplateDraft, id: string): boolean {
  const { choices = [], relationshipsTemplate = [], tasksTemplate = [], beats = [] } = structure
  return (
    choices.some(({ targetIds }) => targetIds.includes(id)) ||
    relationshipsTemplate.some(({ from, to }) => from === id || to === id) ||
    [...tasksTemplate, ...beats].some(({ sectionId }) => sectionId === id) ||
    beats.some(({ after }) => after.includes(id))
  )
}
