import { useEffect, useState } from 'react'
import type { WritingStatsOverview } from '../../../../../shared/novel/index.ts'
import type { Saving, ValueStore } from '../../../../editor/index.ts'
import { type PetWritingProgress, usePetWritingStore } from '../../../../pet/index.ts'
import { quillVane, twoDigits, useAppPreferencesStore } from '../../../../shell/index.ts'

/** A little longer than the main process takes to add what was typed to the day. */
const SETTLED_MS = 3000
const REFRESH_MS = 60_000

interface WrittenChapter extends Omit<PetWritingProgress, 'current' | 'today'> {
  /** Absent until the editor has counted. */
  current: number | undefined
  saving: ValueStore<Saving>
}

export function usePetWritingProgress({
  visitId,
  projectId,
  chapterId,
  current,
  target,
  countsWords,
  saving,
}: WrittenChapter): void {
  const { publish, clear } = usePetWritingStore.getState()
  const dailyTarget = useAppPreferencesStore(({ preferences }) => preferences.dailyWordTarget)
  const overview = useOverview(saving, dailyTarget)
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

/**
 * What was written today in all novels. It is read anew with another target, and when something has been saved: that
 * happens at each key, so nothing is drawn for it.
 */
function useOverview(saving: ValueStore<Saving>, dailyTarget: number): WritingStatsOverview | undefined {
  const [overview, setOverview] = useState<WritingStatsOverview>()
  useEffect(() => {
    let latest = 0
    const read = async () => {
      if (document.visibilityState === 'hidden') return
      const call = ++latest
      // Without an answer there is nothing to cheer, and the next one comes within a minute.
      const answer = await quillVane.getWritingStatsOverview({}).catch(() => undefined)
      if (answer && call === latest) setOverview(answer)
    }
    const refresh = () => void read()
    let savedAt = saving.getSnapshot().lastLocalSaveAt
    let next = setTimeout(refresh, savedAt === null ? 0 : SETTLED_MS)
    const stopFollowing = saving.subscribe(() => {
      const { lastLocalSaveAt } = saving.getSnapshot()
      if (lastLocalSaveAt === savedAt) return
      savedAt = lastLocalSaveAt
      clearTimeout(next)
      next = setTimeout(refresh, SETTLED_MS)
    })
    const timer = setInterval(refresh, REFRESH_MS)
    document.addEventListener('visibilitychange', refresh)
    return () => {
      latest += 1
      stopFollowing()
      clearTimeout(next)
      clearInterval(timer)
      document.removeEventListener('visibilitychange', refresh)
    }
  }, [saving, dailyTarget])
  return overview
}

function localDate(): string {
  const now = new Date()
  return [now.getFullYear(), now.getMonth() + 1, now.getDate()].map(twoDigits).join('-')
}
