import { ASSET_OWN_TEXTS, type AssetTypedDetailPatch } from '../story/index.ts'
import {
  TEMPLATE_ASSET_GROUPS,
  type TemplateAsset,
  type TemplateAssetGroup,
  type TemplatePlotline,
  type TemplateStructure,
} from './schema.ts'

/** What a novel gets from a template, by kind, in the order in which pages show it. */
export const TEMPLATE_PRODUCTS = {
  rules: 'rulesTemplate',
  plotlines: 'plotlinesTemplate',
  assets: 'assetTemplates',
  relationships: 'relationshipsTemplate',
  outline: 'volumesOutlineTemplate',
  tasks: 'tasksTemplate',
  skills: 'skillsTemplate',
} as const satisfies Record<string, keyof TemplateStructure>
export type TemplateProductKind = keyof typeof TEMPLATE_PRODUCTS

export interface TemplateProductCount {
  kind: TemplateProductKind
  count: number
}

const GROUPS = Object.keys(TEMPLATE_ASSET_GROUPS) as TemplateAssetGroup[]

/** Each asset with where it stands. */
export const listTemplateAssets = ({
  assetTemplates = {},
}: Pick<TemplateStructure, 'assetTemplates'>): {
  asset: TemplateAsset
  group: TemplateAssetGroup
  index: number
}[] =>
  GROUPS.flatMap((group) => (assetTemplates[group] ?? []).map((asset, index) => ({ asset, group, index })))

function hasRules({ rulesTemplate: rules }: Pick<TemplateStructure, 'rulesTemplate'>): boolean {
  return [rules?.content, rules?.pov, ...(rules?.guidelines ?? [])].some((text) => text?.trim())
}

const countOf = (structure: Partial<TemplateStructure>, kind: TemplateProductKind): number => {
  if (kind === 'rules') return Number(hasRules(structure))
  if (kind === 'assets') return listTemplateAssets(structure).length
  return structure[TEMPLATE_PRODUCTS[kind]]?.length ?? 0
}

/** Those that there are any of. */
export const templateProductInventory = (
  structure: Partial<TemplateStructure> | null,
): TemplateProductCount[] =>
  (Object.keys(TEMPLATE_PRODUCTS) as TemplateProductKind[])
    .map((kind) => ({ kind, count: structure ? countOf(structure, kind) : 0 }))
    .filter(({ count }) => count > 0)

/** Relationships alone are none: they join what must be there. */
export const hasTemplateProducts = (structure: Partial<TemplateStructure>): boolean =>
  templateProductInventory(structure).some(({ kind }) => kind !== 'relationships')

/** What only assets of one kind have, as a novel stores it. */
export function templateAssetDetail(asset: TemplateAsset): AssetTypedDetailPatch {
  const { type, description = '' } = asset
  const own = ASSET_OWN_TEXTS[type]
  const detail = {
    ...(own && { [own]: asset[own] ?? null }),
    ...(type === 'event' && { summary: description }),
  }
  return { type, detail } as AssetTypedDetailPatch
}

/** What a plotline is for, in one text. */
export const templatePlotlineIntent = ({
  intentSummary,
  opposition,
  escalation,
  payoff,
}: TemplatePlotline): string =>
  [intentSummary, opposition, escalation, payoff].flatMap((text) => text?.trim() || []).join('\n')
