/*
 * Turns the structure of a template into groups of named items, ready to be shown. Each part of
 * the structure is mapped by itemOf to one common shape, so a view needs to know nothing of
 * volumes, plotlines or assets. The order of the groups is the order on the page, and empty groups
 * are dropped at the very end. Nothing is filled in or changed in the structure; the texts are
 * taken as they come.
 */
import type { LucideIcon } from 'lucide-react'
import { ASSET_OWN_TEXTS } from '../../shared/story/index.ts'
import {
  listTemplateAssets,
  TEMPLATE_ASSET_GROUPS,
  type TemplateSkill,
  type TemplateStructure,
} from '../../shared/templates/index.ts'
import type { MessageKey } from '../shell/index.ts'
import { assetTextLabelKeys, assetTypeIcons, assetTypeLabelKeys } from '../story/index.ts'
import { templateProductKinds } from './product-kinds.ts'

/** One thing that a novel gets from a template, with its texts as they stand there. */
export interface ProductItem {
  /**
   * The id from the template, or the position in the list where there is none. It needs to be
   * unique only within its group.
   */
  key: string
  name: string
  /**
   * Set only for plotlines that have a type.
   */
  kindKey?: MessageKey
  fields: { labelKey?: MessageKey; text: string }[]
  /** What a skill tells the assistant, or the installed one that does. */
  skill?: Pick<TemplateSkill, 'skillId' | 'bodyTemplate'>
}

export interface ProductGroup {
  key: string
  labelKey: MessageKey
  icon: LucideIcon
  items: ProductItem[]
}

/**
 * Pairs of a label and a text, in the order in which they are shown. Either may be undefined: a
 * text without a label stands alone, and a missing text is dropped by itemOf.
 */
type Fields = readonly (readonly [labelKey: MessageKey | undefined, text: string | undefined])[]

/**
 * Leaves out fields that are missing or hold nothing but spaces, so callers can pass on optional
 * values unchecked. The texts that stay aren't trimmed.
 */
const itemOf = (key: string | number, name: string, fields: Fields, kindKey?: MessageKey): ProductItem => ({
  key: String(key),
  name,
  kindKey,
  fields: fields.flatMap(([labelKey, text]) => (text?.trim() ? { labelKey, text } : [])),
})

/** All that a novel gets, in the order in which its author looks for it. What there is none of is left out. */
export function productGroups(structure: Partial<TemplateStructure>): ProductGroup[] {
  const assets = listTemplateAssets(structure)
  // Relationships hold only the ids of their ends. An id that no asset has is shown itself, so the
  // relationship stays visible.
  const nameOf = (id: string) => assets.find(({ asset }) => asset.id === id)?.asset.name ?? id
  const { rulesTemplate: rules } = structure
  // Chapters with a summary end in an extra break, which leaves an empty line before the next: A
  // with summary x, followed by a bare B, gives A, x, an empty line, B. Rules are numbered before
  // blank ones are dropped, so content is 0, pov is 1 and the guidelines start at 2, even where
  // pov is missing.
  const groups: ProductGroup[] = [
    {
      key: 'outline',
      ...templateProductKinds.outline,
      items: (structure.volumesOutlineTemplate ?? []).map((volume, index) =>
        itemOf(volume.id ?? index, volume.title, [
          [undefined, volume.summary],
          ['ai.assistant.plan.conflict', volume.coreConflict],
          ['templates.field.climax', volume.keyClimax],
          [
            'templates.field.chapters',
            volume.chapters
              ?.map(({ title, summary }) => (summary?.trim() ? `${title}\n${summary}\n` : title))
              .join('\n')
              .trimEnd(),
          ],
        ]),
      ),
    },
    {
      key: 'plotlines',
      ...templateProductKinds.plotlines,
      items: (structure.plotlinesTemplate ?? []).map((plotline, index) =>
        itemOf(
          plotline.id ?? index,
          plotline.name,
          [
            ['templates.field.intent', plotline.intentSummary],
            ['templates.field.opposition', plotline.opposition],
            ['ai.assistant.plan.escalation', plotline.escalation],
            ['templates.field.payoff', plotline.payoff],
          ],
          plotline.type && `templates.plotline.${plotline.type}`,
        ),
      ),
    },
    ...Object.values(TEMPLATE_ASSET_GROUPS).map(({ type }) => ({
      key: type,
      labelKey: assetTypeLabelKeys[type],
      icon: assetTypeIcons[type],
      items: assets
        .filter(({ asset }) => asset.type === type)
        .map(({ asset, index }) =>
          itemOf(asset.id ?? index, asset.name, [
            [undefined, asset.description],
            ['templates.field.role', asset.role],
            ...Object.values(ASSET_OWN_TEXTS).map(
              (field) => [assetTextLabelKeys[field], asset[field]] as const,
            ),
          ]),
        ),
    })),
    {
      key: 'relationships',
      ...templateProductKinds.relationships,
      items: (structure.relationshipsTemplate ?? []).map(({ id, from, to, label }) =>
        itemOf(id, `${nameOf(from)} · ${nameOf(to)}`, [[undefined, label]]),
      ),
    },
    {
      key: 'rules',
      ...templateProductKinds.rules,
      items: [rules?.content, rules?.pov, ...(rules?.guidelines ?? [])].flatMap((text, index) =>
        text?.trim() ? itemOf(index, text, []) : [],
      ),
    },
    {
      key: 'tasks',
      ...templateProductKinds.tasks,
      items: (structure.tasksTemplate ?? []).map(({ id, title, goal }) =>
        itemOf(id, title, [[undefined, goal]]),
      ),
    },
    {
      key: 'skills',
      ...templateProductKinds.skills,
      items: (structure.skillsTemplate ?? []).map((skill, index) => ({
        ...itemOf(skill.id ?? index, skill.displayName || skill.name, [[undefined, skill.description]]),
        skill,
      })),
    },
  ]
  // A group counts as empty by its items and not by the structure: rules with only blank texts
  // vanish too.
  return groups.filter(({ items }) => items.length > 0)
}
