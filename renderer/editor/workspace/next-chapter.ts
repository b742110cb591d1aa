import type { ChapterSummary } from '../../../shared/novel/index.ts'

/** The chapter to show when one of them goes: the next, else the one before. */
export function getNextChapterIdAfterDelete(
  chapters: readonly Pick<ChapterSummary, 'id'>[],
  deletedChapterId: string,
): string | undefined {
  const index = chapters.findIndex(({ id }) => id === deletedChapterId)
  if (index < 0) return chapters[0]?.id
  return (chapters[index + 1] ?? chapters[index - 1])?.id
}
