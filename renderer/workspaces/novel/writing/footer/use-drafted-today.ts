import { displayNetWordCount, quillVane, useRead } from '../../../../shell/index.ts'

/**
 * The words written today in the novel, less those deleted, as far as any are left. Undefined until that is known. The
 * day's sum lags behind as far as the chapter's stored count does; `wordCount`, the one on the screen, makes up for both.
 */
export function useDraftedToday(projectId: string, chapterId: string, wordCount: number): number | undefined {
  const { value } = useRead(
    `draftedToday:${projectId}:${chapterId}`,
    async () => {
      const [overview, chapter] = await Promise.all([
        quillVane.getWritingStatsOverview({ projectId }),
        quillVane.getChapter({ id: chapterId }),
      ])
      return chapter && { today: overview.todayNetWordCount, counted: chapter.wordCount }
    },
    // Told in the author's pauses, and when others have written: that is no writing of today's.
    { shows: ['prose'], projectId },
  )
  return value ? displayNetWordCount(value.today + wordCount - value.counted) : undefined
}
