/*
 * Works out which rows the tree shows from the arrangement, the search and the volumes that are
 * open. Without a search the open volumes come from the stored expansion; during one they come
 * from a temporary expansion that is not stored. A toggle goes to whichever of the two is in use.
 */
import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { type ChapterArrangement, filterChapters, listRows, type TreeRow } from '../../../../shell/index.ts'
import { type Expansion, isVolumeOpen, toggleVolume, useVolumeExpansion } from './expansion.ts'

export interface TreeView {
  projectId: string
  arrangement: ChapterArrangement
  selectedChapterId: string | undefined
  query: string
}

/** The rows of the tree as it is opened now. `onToggleVolume` is a lasting function. */
export function useTreeRows({ projectId, arrangement, selectedChapterId, query }: TreeView): {
  rows: TreeRow[]
  onToggleVolume: (volumeId: string) => void
} {
  const { volumes } = arrangement
  // Undefined for a loose chapter or none, and then every volume is open until the author decides.
  const currentVolumeId = useMemo(
    () => volumes.find(({ chapters }) => chapters.some(({ id }) => id === selectedChapterId))?.volume.id,
    [volumes, selectedChapterId],
  )
  const [expansion, setExpansion] = useExpansion(projectId, query)
  const rows = useMemo(
    () =>
      listRows(
        filterChapters(arrangement, query),
        (volumeId) => isVolumeOpen(expansion, volumeId, currentVolumeId),
        query.trim() !== '',
      ),
    [arrangement, query, expansion, currentVolumeId],
  )
  const toggle = (volumeId: string) => {
    const volumeIds = volumes.map(({ volume }) => volume.id)
    setExpansion(toggleVolume(expansion, volumeId, volumeIds, currentVolumeId))
  }
  const latest = useRef(toggle)
  // Runs after each render, so the unchanging callback below reaches the toggle with the newest
  // expansion and volumes.
  useLayoutEffect(() => {
    latest.current = toggle
  })
  return { rows, onToggleVolume: useCallback((volumeId: string) => latest.current(volumeId), []) }
}

/**
 * An empty record, unlike undefined, counts as decided: volumes missing from it are open.
 */
const ALL_OPEN: Expansion = {}

/** What was found is shown, whatever the author had closed; what they close then stays so for that search. */
function useExpansion(projectId: string, query: string) {
  const stored = useVolumeExpansion(projectId)
  const [search, setSearch] = useState({ query, expansion: ALL_OPEN })
  if (!query.trim()) return stored
  const setExpansion = (expansion: Expansion) => setSearch({ query, expansion })
  // Volumes closed under "lamp" are open again under "lampl", as the queries differ.
  return [search.query === query ? search.expansion : ALL_OPEN, setExpansion] as const
}
