/*
 * Divides the content of a template into kinds, groups them under headings, and answers three
 * questions about them: how much a draft holds of a kind, which kind a field path belongs to, and
 * which preview groups go with a kind. The middle group and the field lookup both read
 * TEMPLATE_PRODUCTS, whose keys are the product kinds and whose values are compared with field
 * names.
 */
import { Braces, FileText, Lightbulb, type LucideIcon, Milestone } from 'lucide-react'
import {
  TEMPLATE_ASSET_GROUPS,
  TEMPLATE_PRODUCTS,
  type TemplateProductKind,
  templateProductInventory,
} from '../../../../../shared/templates/index.ts'
import type { MessageKey } from '../../../../shell/index.ts'
import { templateProductKinds } from '../../../../templates/index.ts'
import type { TemplateDraft } from '../draft/parts.ts'

export type TemplateKind = 'about' | 'asks' | TemplateProductKind | 'methods' | 'course'

interface KindGroup {
  titleKey?: MessageKey
  kinds: readonly { id: TemplateKind; labelKey: MessageKey; icon: LucideIcon }[]
}

/** What a template holds, in the order in which it is written. */
export const KIND_GROUPS: readonly KindGroup[] = [
  {
    kinds: [
      { id: 'about', labelKey: 'templates.field.summary', icon: FileText },
      { id: 'asks', labelKey: 'templates.edit.asks', icon: Braces },
    ],
  },
  {
    titleKey: 'templates.novel.contents',
    kinds: (Object.keys(TEMPLATE_PRODUCTS) as TemplateProductKind[]).map((id) => ({
      id,
      ...templateProductKinds[id],
    })),
  },
  {
    titleKey: 'templates.edit.why',
    kinds: [
      { id: 'methods', labelKey: 'templates.field.sections', icon: Lightbulb },
      { id: 'course', labelKey: 'templates.field.beats', icon: Milestone },
    ],
  },
]

/**
 * The groups flattened into one list, in the same order.
 */
export const KINDS = KIND_GROUPS.flatMap(({ kinds }) => kinds)

/** How much there is of a kind. */
export function countKind({ sections, structure }: TemplateDraft, kind: TemplateKind): number {
  // An absent list counts as empty, so a draft without beats has a course of 0.
  const { templateParameters = [], choices = [], beats = [] } = structure
  if (kind === 'asks') return templateParameters.length + choices.length
  if (kind === 'methods') return sections.length
  if (kind === 'course') return beats.length
  // Product counts come from the shared inventory. A kind it does not list counts as 0.
  return templateProductInventory(structure).find((one) => one.kind === kind)?.count ?? 0
}

/** Where a field is written, by its place in the template. */
export function kindOfField(at: string): TemplateKind {
  // Only the first two parts of the path matter: 'structure.beats.0.title' gives top 'structure'
  // and field 'beats', hence 'course'. A field that matches nothing below falls to 'about'.
  const [top, field] = at.split('.')
  if (top === 'sections') return 'methods'
  if (field === 'templateParameters' || field === 'choices') return 'asks'
  if (field === 'beats' || field === 'phases') return 'course'
  const product = Object.entries(TEMPLATE_PRODUCTS).find(([, name]) => name === field)
  return product ? (product[0] as TemplateProductKind) : 'about'
}

/** What the preview shows beside a kind. */
export const previewedBeside = (kind: TemplateKind): readonly string[] =>
  kind === 'assets' ? Object.values(TEMPLATE_ASSET_GROUPS).map(({ type }) => type) : [kind]
