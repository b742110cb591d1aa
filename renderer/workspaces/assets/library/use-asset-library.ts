import { useCallback, useMemo, useState } from 'react'
import type { AssetSummary } from '../../../../shared/story/index.ts'
import { quillVane, useRead, useSettled } from '../../../shell/index.ts'

const TYPING_MS = 150

/** The assets of one novel, or of all, and those among them that speak of what the author looks for. */
export function useAssetLibrary(projectId: string | undefined) {
  const scope = projectId ?? ''
  const { value, error, refresh, patch } = useRead(
    `assets:${scope}`,
    () => quillVane.listAssets({ projectId }),
    { shows: ['assets', 'relationships', 'ledger', 'outline'], projectId },
  )
  const [query, setQuery] = useState('')
  const wanted = useSettled(query.trim(), TYPING_MS)
  // Whole settings are searched where they are: the rows of the list carry only their beginnings.
  const search = useRead(
    `assets found:${scope}:${wanted}`,
    () => quillVane.findAssets({ projectId, query: wanted }),
    { shows: ['assets'], projectId, isEnabled: wanted !== '' },
  )
  // Until the next answer is there, the last one stays.
  const [answered, setAnswered] = useState<readonly string[]>()
  if (wanted !== '' && search.value && search.value !== answered) setAnswered(search.value)
  const isSearching = query.trim() !== '' && wanted !== ''
  const found = useMemo(
    () => (isSearching && answered ? new Set(answered) : undefined),
    [isSearching, answered],
  )

  /** What a write has answered takes its row, or a new one on top. */
  const put = useCallback(
    (asset: AssetSummary) => patch((assets) => [asset, ...assets.filter(({ id }) => id !== asset.id)]),
    [patch],
  )
  const drop = useCallback(
    (ids: ReadonlySet<string>) => patch((assets) => assets.filter(({ id }) => !ids.has(id))),
    [patch],
  )
  return {
    assets: value,
    found,
    query,
    setQuery,
    error: error ?? (isSearching ? search.error : undefined),
    refresh: async () => {
      await Promise.all([refresh(), wanted !== '' && search.refresh()])
    },
    put,
    drop,
  }
}
