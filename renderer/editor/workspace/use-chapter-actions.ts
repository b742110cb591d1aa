/*
 * Deletes a chapter once the author has agreed, then moves the selection to a neighbour and
 * refreshes for it. A refusal changes nothing, and a failed deletion leaves the selection alone
 * and sets an error key.
 */
import type { ChapterSummary } from '../../../shared/novel/index.ts'
import { actionErrorKey, type MessageKey, quillVane, useTranslation } from '../../shell/index.ts'

/** The chapter to show when one of them goes: the next, else the one before. */
export function getNextChapterIdAfterDelete(
  chapters: readonly Pick<ChapterSummary, 'id'>[],
  deletedChapterId: string,
): string | undefined {
  const index = chapters.findIndex(({ id }) => id === deletedChapterId)
  if (index < 0) return chapters[0]?.id
  // Of a, b, c, deleting b gives c, and deleting c finds nothing at index 3 and gives b. A sole
  // chapter gives undefined.
  return (chapters[index + 1] ?? chapters[index - 1])?.id
}

interface ChapterActionsOptions {
  chapters: readonly Pick<ChapterSummary, 'id' | 'title'>[]
  setSelectedChapterId: (chapterId: string | null) => void
  setError: (key: MessageKey | undefined) => void
  refreshSnapshot: (chapterId: string | null) => unknown
  /** Asks the author; true means yes. */
  confirm?: (question: string) => boolean | Promise<boolean>
}

export function useChapterActions({
  chapters,
  setSelectedChapterId,
  setError,
  refreshSnapshot,
  confirm = (question) => window.confirm(question),
}: ChapterActionsOptions) {
  const { t } = useTranslation()
  return {
    async handleDeleteChapter(chapterId: string): Promise<void> {
      const chapter = chapters.find(({ id }) => id === chapterId)
      if (!chapter) return
      if (!(await confirm(t('editor.chapter.deleteConfirm', { title: chapter.title })))) return
      setError(undefined)
      try {
        await quillVane.deleteChapter({ id: chapterId })
      } catch (error) {
        setError(actionErrorKey(error, 'editor.chapter.deleteFailed'))
        return
      }
      // `chapters` is the list from the render that made this handler, so the deleted chapter can
      // still be found in it and its neighbours told.
      const next = getNextChapterIdAfterDelete(chapters, chapterId) ?? null
      setSelectedChapterId(next)
      refreshSnapshot(next)
    },
  }
}
