import { useEffect } from 'react'
import { quillVane, useRead } from '../../../../shell/index.ts'

/** A little longer than the main process takes to add what was typed to the day. */
const SETTLED_MS = 3000

/**
 * The words written today in the novel, less those deleted. Undefined until that is known. The day's sum lags
 * behind as far as the chapter's stored count does; `wordCount`, the one on the screen, makes up for both.
 */
export function useDraftedToday(
  projectId: string,
  chapterId: string,
  wordCount: number,
  lastLocalSaveAt: number | null,
): number | undefined {
  const { value, refresh } = useRead(
    `draftedToday:${projectId}:${chapterId}`,
    async () => {
      const [overview, chapter] = await Promise.all([
        quillVane.getWritingStatsOverview({ projectId }),
        quillVane.getChapter({ id: chapterId }),
      ])
      return chapter && { today: overview.todayNetWordCount, counted: chapter.wordCount }
    },
    // What others write is no writing of today's.
    { shows: ['prose'], projectId },
  )
  useEffect(() => {
    const timer = setTimeout(() => void refresh(), SETTLED_MS)
    return () => clearTimeout(timer)
  }, [lastLocalSaveAt, refresh])
  return value ? value.today + wordCount - value.counted : undefined
}
