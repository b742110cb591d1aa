import type { AssetScope, AssetSummary, AssetType } from '../../../../shared/story/index.ts'
import type { MessageKey } from '../../../shell/index.ts'

export type ScopeFilter = 'all' | AssetScope

export interface AssetFilter {
  kind: AssetType | 'all'
  scope: ScopeFilter
  /** Leaves out what no chapter speaks of. */
  isMentioned: boolean
}

export type SortKey = 'updatedAt' | 'name' | 'importance' | 'mentions'

export interface AssetSort {
  by: SortKey
  order: 'asc' | 'desc'
}

/** What authors look for first: the latest change, the weightiest, the most told of. Names run from the first letter. */
export const SORT_KEYS: Record<SortKey, { labelKey: MessageKey; order: AssetSort['order'] }> = {
  updatedAt: { labelKey: 'assets.sort.updatedAt', order: 'desc' },
  name: { labelKey: 'assets.sort.name', order: 'asc' },
  importance: { labelKey: 'assets.sort.importance', order: 'desc' },
  mentions: { labelKey: 'assets.sort.mentions', order: 'desc' },
}

/** `found` are the ids that a search has answered; without a search there are none. */
export const filterAssets = (
  assets: readonly AssetSummary[],
  { kind, scope, isMentioned }: AssetFilter,
  found?: ReadonlySet<string>,
): AssetSummary[] =>
  assets.filter(
    (asset) =>
      (kind === 'all' || asset.type === kind) &&
      (scope === 'all' || asset.scope === scope) &&
      (!isMentioned || asset.chapterMentionCount > 0) &&
      (!found || found.has(asset.id)),
  )

/** Equal ones stay in the order in which they came, the latest change first. */
export function sortAssets(
  assets: readonly AssetSummary[],
  { by, order }: AssetSort,
  language: string,
): AssetSummary[] {
  const direction = order === 'asc' ? 1 : -1
  if (by === 'name') {
    const { compare } = new Intl.Collator(language, { numeric: true })
    return assets.toSorted((one, other) => direction * compare(one.name, other.name))
  }
  const valueOf = (asset: AssetSummary) => asset[by === 'mentions' ? 'chapterMentionCount' : by]
  return assets.toSorted((one, other) => direction * (valueOf(one) - valueOf(other)))
}

/** Whoever is called what the author looks for comes before those of whom only a text says it. */
export function putNamesFirst(assets: readonly AssetSummary[], query: string): AssetSummary[] {
  const wanted = query.trim().toLowerCase()
  const distanceOf = ({ name }: AssetSummary) => {
    const given = name.trim().toLowerCase()
    if (given === wanted) return 0
    return given.startsWith(wanted) ? 1 : 2
  }
  return assets.toSorted((one, other) => distanceOf(one) - distanceOf(other))
}

export function countByKind(assets: readonly AssetSummary[]): Partial<Record<AssetType, number>> {
  const counts: Partial<Record<AssetType, number>> = {}
  for (const { type } of assets) counts[type] = (counts[type] ?? 0) + 1
  return counts
}
