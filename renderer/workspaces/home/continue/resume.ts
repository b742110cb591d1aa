import type { ChapterSummary, ProjectOpenState } from '../../../../shared/novel/index.ts'
import { accountStorage, notePlace } from '../../../shell/index.ts'

export interface ResumeTarget {
  chapterId: string
  title: string
  /** Counts the blocks of the chapter; null where only the chapter is known. */
  paragraphIndex: number | null
}

/**
 * Where writing goes on: at the chapter that was open last. One that is gone gives way to the one that changed last, and a
 * novel of which no chapter was opened yet begins with the first that has no text.
 */
export function resolveHomeResume(
  chapters: readonly Pick<ChapterSummary, 'id' | 'title' | 'updatedAt' | 'wordCount'>[],
  openState: Pick<ProjectOpenState, 'lastOpenChapterId' | 'lastCursorPosition'> | null,
): ResumeTarget | null {
  const remembered = chapters.find(({ id }) => id === openState?.lastOpenChapterId)
  if (remembered) {
    const cursor = openState?.lastCursorPosition
    const isHere = cursor?.chapterId === remembered.id
    return {
      chapterId: remembered.id,
      title: remembered.title,
      paragraphIndex: isHere ? cursor.paragraphIndex : null,
    }
  }
  const unwritten = openState?.lastOpenChapterId ? undefined : chapters.find(({ wordCount }) => !wordCount)
  const next = unwritten ?? chapters.toSorted((one, other) => other.updatedAt - one.updatedAt)[0]
  return next ? { chapterId: next.id, title: next.title, paragraphIndex: null } : null
}

/** Leaves a note for the editor, which goes to that paragraph when it opens the chapter. */
export function rememberParagraph(projectId: string, { chapterId, paragraphIndex }: ResumeTarget): void {
  if (paragraphIndex === null) return
  notePlace(chapterId, paragraphIndex)
  accountStorage.setItem(
    `quillVane_lastCursor_${projectId}`,
    JSON.stringify({ chapterId, paragraphIndex, updatedAt: Date.now() }),
  )
}
