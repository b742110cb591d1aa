import { useEffect } from 'react'
import type { RankingChart } from '../../../../shared/research/index.ts'
import {
  accountStorage,
  type ChangeSignal,
  quillVane,
  type Read,
  useAuthStore,
  useRead,
} from '../../../shell/index.ts'

/** An old list is answered at once, and the new one follows with this news. */
export const CATALOGUE_NEWS: readonly ChangeSignal[] = [(listener) => quillVane.onRankingsChanged(listener)]

/** The charts as they are published, with the author's own reports on their books. */
export const useCharts = (officialOnly: boolean, isEnabled = true): Read<RankingChart[]> =>
  useRead(`charts:${officialOnly}`, () => quillVane.listRankings({ officialOnly }), {
    refetchOn: CATALOGUE_NEWS,
    shows: ['reports'],
    isEnabled,
  })

export const useChart = (chartId: string, snapshotId: string): Read<RankingChart> =>
  useRead(`chart:${chartId}:${snapshotId}`, () => quillVane.getRanking({ chartId, snapshotId }), {
    refetchOn: CATALOGUE_NEWS,
    shows: ['reports'],
  })

const HAS_CHARTS = 'quillVane_hasCharts'

/**
 * Whether there is anything to open. Some services publish no charts. Where there were some before, nobody waits for the
 * answer, so that the page stands still; `isOpen` shows what has become of them.
 */
export function useHasCharts(isOpen: boolean): boolean {
  const isSignedIn = useAuthStore((auth) => auth.isAuthenticated)
  const hadCharts = accountStorage.getItem(HAS_CHARTS) !== null
  const { value } = useCharts(false, isSignedIn && (isOpen || !hadCharts))
  const hasCharts = value && value.length > 0
  useEffect(() => {
    if (hasCharts) accountStorage.setItem(HAS_CHARTS, 'true')
    else if (hasCharts === false) accountStorage.removeItem(HAS_CHARTS)
  }, [hasCharts])
  return hasCharts ?? (isOpen || hadCharts)
}
