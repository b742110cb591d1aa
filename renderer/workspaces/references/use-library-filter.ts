import type { RankingsPreferences } from '../../../shared/research/index.ts'
import { quillVane, useRead } from '../../shell/index.ts'

type LibraryFilter = RankingsPreferences['libraryFilter']

/** Whose reports the author wants to see, also the next time. */
export function useLibraryFilter() {
  const { value, error, patch } = useRead('rankings-preferences', () => quillVane.getRankingsPreferences())
  const choose = (libraryFilter: LibraryFilter) => {
    patch((before) => ({ ...before, libraryFilter }))
    // What can't be kept, as when nobody is signed in, holds as long as the page.
    quillVane.updateRankingsPreferences({ libraryFilter }).catch(() => {})
  }
  return {
    filter: value?.libraryFilter ?? 'all',
    isKnown: value !== undefined || error !== undefined,
    choose,
  }
}
