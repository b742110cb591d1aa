import { useEffect, useState } from 'react'
import type { WritingStatsOverview } from '../../../../../shared/novel/index.ts'
import {
  type PetWritingProgress,
  quillVane,
  twoDigits,
  useAppPreferencesStore,
  usePetWritingStore,
} from '../../../../shell/index.ts'

/** A little longer than the main process takes to add what was typed to the day. */
const SETTLED_MS = 3000
const REFRESH_MS = 60_000

interface WrittenChapter extends Omit<PetWritingProgress, 'current' | 'today'> {
  /** Absent until the editor has counted. */
  current: number | undefined
  savedAt: number | null
}

export function usePetWritingProgress({
  visitId,
  projectId,
  chapterId,
  current,
  target,
  countsWords,
  savedAt,
}: WrittenChapter): void {
  const { publish, clear } = usePetWritingStore.getState()
  const dailyTarget = useAppPreferencesStore(({ preferences }) => preferences.dailyWordTarget)
  const overview = useOverview(`${chapterId} ${savedAt} ${dailyTarget}`, savedAt === null)
  const date = localDate()
  const isOfToday = overview?.date === date && overview.dailyTarget === dailyTarget
  const written = isOfToday ? overview.todayNetWordCount : undefined
  useEffect(() => {
    if (current === undefined) return
    const today = written === undefined ? undefined : { date, current: written, target: dailyTarget }
    publish({ visitId, projectId, chapterId, current, target, countsWords, today })
  }, [publish, visitId, projectId, chapterId, current, target, countsWords, date, written, dailyTarget])
  useEffect(() => () => clear(visitId), [clear, visitId])
}

/** What was written today in all novels. It is read anew with each `occasion`. */
function useOverview(occasion: string, isFirst: boolean): WritingStatsOverview | undefined {
  const [overview, setOverview] = useState<WritingStatsOverview>()
  useEffect(() => {
    let latest = 0
    const read = async () => {
      if (document.visibilityState === 'hidden') return
      const call = ++latest
      // Without an answer there is nothing to cheer, and the next one comes within a minute.
      const next = await quillVane.getWritingStatsOverview({}).catch(() => undefined)
      if (next && call === latest) setOverview(next)
    }
    const refresh = () => void read()
    const first = setTimeout(refresh, isFirst ? 0 : SETTLED_MS)
    const timer = setInterval(refresh, REFRESH_MS)
    document.addEventListener('visibilitychange', refresh)
    return () => {
      latest += 1
      clearTimeout(first)
      clearInterval(timer)
      document.removeEventListener('visibilitychange', refresh)
    }
  }, [occasion, isFirst])
  return overview
}

function localDate(): string {
  const now = new Date()
  return [now.getFullYear(), now.getMonth() + 1, now.getDate()].map(twoDigits).join('-')
}
