import { useMemo, useState } from 'react'
import { useTranslation } from '../../../shell/index.ts'
import {
  type AssetFilter,
  type AssetSort,
  countByKind,
  filterAssets,
  putNamesFirst,
  sortAssets,
} from './asset-filter.ts'
import type { useAssetLibrary } from './use-asset-library.ts'

const PAGE_SIZE = 50

const NO_FILTER: AssetFilter = { kind: 'all', scope: 'all', isMentioned: false }

/**
 * What the author sees of a library: its filter and order, a page of what they leave, the assets that are selected there,
 * and the one whose details are open. `highlighted` is brought forward whenever it is another object.
 */
export function useAssetBrowser(
  { assets, found, query, setQuery }: ReturnType<typeof useAssetLibrary>,
  highlighted: { assetId: string } | undefined,
) {
  const { lang } = useTranslation()
  const [filter, setFilter] = useState(NO_FILTER)
  const [sort, setSort] = useState<AssetSort>({ by: 'updatedAt', order: 'desc' })
  const [wantedPage, setPage] = useState(1)
  const [selectedIds, setSelectedIds] = useState<ReadonlySet<string>>(new Set())
  const [activeId, setActiveId] = useState<string>()

  const ofAnyKind = useMemo(
    () => filterAssets(assets ?? [], { ...filter, kind: 'all' }, found),
    [assets, filter, found],
  )
  const shown = useMemo(() => {
    const sorted = sortAssets(filterAssets(ofAnyKind, { ...NO_FILTER, kind: filter.kind }), sort, lang)
    return found ? putNamesFirst(sorted, query) : sorted
  }, [ofAnyKind, filter.kind, sort, lang, found, query])
  const counts = useMemo(() => countByKind(ofAnyKind), [ofAnyKind])
  const totalPages = Math.max(1, Math.ceil(shown.length / PAGE_SIZE))
  const page = Math.min(wantedPage, totalPages)

  // Whatever led here may name an asset that a filter hides, or one on another page.
  const [awaited, setAwaited] = useState<string>()
  const show = (assetId: string) => {
    setActiveId(assetId)
    setAwaited(assetId)
  }
  const [followed, setFollowed] = useState<typeof highlighted>()
  if (highlighted !== followed) {
    setFollowed(highlighted)
    if (highlighted) show(highlighted.assetId)
  }
  if (awaited && assets) {
    const place = shown.findIndex(({ id }) => id === awaited)
    if (place < 0 && assets.some(({ id }) => id === awaited)) {
      setFilter(NO_FILTER)
      setQuery('')
    } else {
      setAwaited(undefined)
      if (place >= 0) setPage(Math.floor(place / PAGE_SIZE) + 1)
    }
  } else if (assets) {
    // What the author no longer sees is not chosen either.
    const shownIds = new Set(shown.map(({ id }) => id))
    if (activeId && !shownIds.has(activeId) && assets.some(({ id }) => id === activeId))
      setActiveId(undefined)
    const stillSelected = [...selectedIds].filter((id) => shownIds.has(id))
    if (stillSelected.length < selectedIds.size) setSelectedIds(new Set(stillSelected))
  }

  /** Another choice of assets is read from its first page. */
  const fromFirstPage =
    <Value>(set: (value: Value) => void) =>
    (value: Value) => {
      set(value)
      setPage(1)
    }
  return {
    filter,
    setFilter: fromFirstPage(setFilter),
    setQuery: fromFirstPage(setQuery),
    sort,
    setSort: fromFirstPage(setSort),
    shown,
    counts,
    rows: shown.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE),
    page,
    totalPages,
    setPage,
    selectedIds,
    setSelectedIds,
    activeId,
    show,
    toggle: (id: string) => setActiveId(id === activeId ? undefined : id),
    close: () => setActiveId(undefined),
  }
}
