import { isRecord } from '../../../../../shared/json.ts'
import { listTemplateAssets, type TemplateChoice } from '../../../../../shared/templates/index.ts'
import type { TemplateEdit } from './edits.ts'
import type { TemplateDraft } from './parts.ts'

/** A piece of the template that a choice can be about. */
export interface ChoiceTarget {
  id: string
  label: string
  /** The choice without which it is left out. */
  when?: string
}

/** What the choice can be about: a core method is never left out, and nothing is by two choices. */
export function listChoiceTargets(
  { sections, structure }: TemplateDraft,
  choice: TemplateChoice,
): ChoiceTarget[] {
  const named = (
    items: readonly { id?: string; when?: string }[] | undefined,
    field: 'title' | 'name' | 'label',
  ): ChoiceTarget[] =>
    (items ?? []).flatMap((item) =>
      item.id === undefined
        ? []
        : { id: item.id, when: item.when, label: (item as Record<string, string | undefined>)[field] ?? '' },
    )
  const isOmittable = choice.kind === 'omittable'
  return [
    ...named(
      sections.filter(({ mechanismRole }) => !isOmittable || mechanismRole !== 'core'),
      'title',
    ),
    ...named(
      listTemplateAssets(structure).map(({ asset }) => asset),
      'name',
    ),
    ...named(structure.plotlinesTemplate, 'name'),
    ...named(structure.volumesOutlineTemplate, 'title'),
    ...named(structure.tasksTemplate, 'title'),
    ...named(structure.skillsTemplate, 'name'),
    ...named(structure.relationshipsTemplate, 'label'),
    ...named(structure.beats, 'label'),
  ].filter(({ when }) => !isOmittable || when === undefined || when === choice.id)
}

/** Whatever can be left out says itself without which choice. */
export const aimChoice =
  ({ id, kind }: TemplateChoice, targetIds: readonly string[]): TemplateEdit =>
  (draft) => {
    const wanted = new Set(targetIds)
    const bind = (value: unknown): unknown => {
      if (Array.isArray(value)) return value.map(bind)
      if (!isRecord(value)) return value
      const bound = Object.fromEntries(Object.entries(value).map(([field, item]) => [field, bind(item)]))
      // The choice itself may be called like a piece of the template.
      if (typeof bound.id !== 'string' || 'targetIds' in bound) return bound
      if (wanted.has(bound.id)) bound.when = id
      else if (bound.when === id) delete bound.when
      return bound
    }
    const aimed = kind === 'omittable' ? (bind(draft) as TemplateDraft) : draft
    return {
      ...aimed,
      structure: {
        ...aimed.structure,
        choices: aimed.structure.choices?.map((choice) =>
          choice.id === id ? { ...choice, targetIds: [...targetIds] } : choice,
        ),
      },
    }
  }

/** A text, a piece or another choice still follows it. */
export function isChoiceUsed({ sections, structure }: TemplateDraft, id: string): boolean {
  const { choices = [], ...rest } = structure
  const condition = new RegExp(`\\{%\\s*if\\s+${id}\\s*%\\}`)
  const follows = (value: unknown, field?: string): boolean =>
    typeof value === 'string'
      ? (field === 'when' && value === id) || condition.test(value)
      : Array.isArray(value)
        ? value.some((item) => follows(item))
        : isRecord(value) && Object.entries(value).some(([name, item]) => follows(item, name))
  return choices.some(({ dependsOn }) => dependsOn.includes(id)) || follows([sections, rest])
}
