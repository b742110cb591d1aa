import { useEffect } from 'react'
import { quillVane, useRead } from '../../../../shell/index.ts'

/** A little longer than the main process takes to add what was typed to the day. */
const SETTLED_MS = 3000

/** The words written today in the novel, less those deleted. Undefined until that is known. */
export function useDraftedToday(projectId: string, lastLocalSaveAt: number | null): number | undefined {
  const { value, refresh } = useRead(`draftedToday:${projectId}`, () =>
    quillVane.getWritingStatsOverview({ projectId }),
  )
  useEffect(() => {
    const timer = setTimeout(() => void refresh(), SETTLED_MS)
    return () => clearTimeout(timer)
  }, [lastLocalSaveAt, refresh])
  return value?.todayNetWordCount
}
